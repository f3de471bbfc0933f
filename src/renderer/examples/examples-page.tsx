// Every shared widget on one page, at "#/examples" in a development build.

import { IconButton, SegmentedControl } from "@renderer/components/ui";
import { systemNavigate } from "@renderer/lib/navigation/navigation";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { ArrowLeft } from "lucide-react";
import type { ExampleFamily } from "./example";

/**
 * Vite resolves the glob at build time. `eager` loads the modules at once and `import: "family"`
 * takes just that export, so the values are the families themselves and not promises or whole
 * modules.
 */
const FAMILIES = Object.values(
  import.meta.glob<ExampleFamily>("./*.examples.tsx", { eager: true, import: "family" }),
);

/**
 * `as const` keeps the values as literals, so `onChange` passes on a theme type that `update` can
 * accept rather than any string.
 */
const THEMES = [
  { value: "system", label: "System" },
  { value: "light", label: "Light" },
  { value: "dark", label: "Dark" },
] as const;

export function ExamplesPage() {
  const { settings, update } = useSettingsStore();
  // While `settings` is still empty the control shows "system". A choice goes to the settings
  // store, not to state of this page. Family titles serve as React keys, so they have to differ.
  return (
    <main className="relative h-full overflow-y-auto">
      <div className="mx-auto max-w-5xl p-6">
        <header className="flex items-center gap-2">
          <IconButton icon={ArrowLeft} label="Back" size="md" onClick={() => systemNavigate("home")} />
          <h1 className="flex-1 text-lg font-semibold">Shared widgets</h1>
          <SegmentedControl
            label="Theme"
            options={THEMES}
            value={settings?.theme ?? "system"}
            onChange={(theme) => update({ theme })}
          />
        </header>
        {FAMILIES.map(({ title, Examples }) => (
          <section key={title} aria-label={title} className="mt-8">
            <h2 className="mb-3 text-base font-semibold">{title}</h2>
            <Examples />
          </section>
        ))}
      </div>
    </main>
  );
}
