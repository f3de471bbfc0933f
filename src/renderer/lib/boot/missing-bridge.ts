/**
 * Tells whether the page can talk to the main process, by testing for the two functions it needs,
 * and holds the markup of a notice for when it cannot. `?.` covers a missing `window.api`; the
 * second test runs only once the first has found it.
 */
export function hasBridge(): boolean {
  return typeof window.api?.invoke === "function" && typeof window.api.on === "function";
}

/** For somebody who opened the pages' own address in a browser. */
export const MISSING_BRIDGE_NOTICE = `
  <main class="flex h-full flex-col items-center justify-center gap-3 bg-black p-6 text-center text-white">
    <span class="text-[40px]" aria-hidden="true">🖼️</span>
    <h1 class="text-lg font-semibold">请在应用窗口中打开</h1>
    <p class="max-w-md text-white/70">
      Gravomi 需要作为桌面应用启动，由应用提供与本机通信的桥接。当前打开的是页面层的开发地址，所有功能都无法使用。
    </p>
    <p class="text-xs text-white/50">
      开发者：用 <code>npm run dev</code> 打开开发窗口，或用 <code>npm start</code> 预览构建后的应用。
    </p>
  </main>`;
