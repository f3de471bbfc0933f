import { Spinner } from "@renderer/components/ui";

/** Over the work area. It shows late, so that what is quickly done does not flash it. */
export function BusyCover({ children }: { children: string }) {
  return (
    <div
      className="absolute inset-0 z-20 flex animate-late-in items-center justify-center bg-black/40"
      style={{ animationDelay: "300ms" }}
    >
      <p role="status" className="floating flex items-center gap-2 px-6 py-4">
        <Spinner />
        {children}
      </p>
    </div>
  );
}
