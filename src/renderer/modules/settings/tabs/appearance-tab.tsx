/*
 * Offers the colour theme as a select that keeps no state of its own: the value shown comes from
 * the settings passed in, and each change goes straight to saveSettings with only the theme in it.
 * The cast to Theme is not checked at run time, so the option values have to stay members of that
 * type.
 */
import { Select } from "@renderer/components/ui";
import type { AppSettings, Theme } from "@shared/types";
import { saveSettings } from "../actions";
import { Hint, Section, TabFrame } from "../layout";

export function AppearanceTab({ settings }: { settings: AppSettings }) {
  return (
    <TabFrame title="外观">
      <Section title="界面主题">
        <div className="flex items-center gap-3">
          <Select
            aria-label="界面主题"
            className="w-40"
            value={settings.theme}
            onChange={(event) => saveSettings({ theme: event.target.value as Theme })}
          >
            <option value="system">跟随系统</option>
            <option value="dark">深色模式</option>
            <option value="light">浅色模式</option>
          </Select>
          <Hint>选择软件界面的配色方案</Hint>
        </div>
      </Section>
    </TabFrame>
  );
}
