import { onMounted, onUnmounted, ref } from "vue";
import { TURNSTILE_SITE_KEY } from "../../../deployment.mjs";

interface Turnstile {
  render(selector: string, options: Record<string, string | (() => void)>): string;
  getResponse(widgetId: string): string | undefined;
  reset(widgetId: string): void;
  remove(widgetId: string): void;
}

declare global {
  interface Window {
    turnstile?: Turnstile;
  }
}

const SCRIPT_URL = "https://challenges.cloudflare.com/turnstile/v0/api.js?render=explicit";
const LOAD_LIMIT_MS = 5000;

/** Sent when there is no widget. It opens nothing: the endpoint verifies it like any token, and refuses it. */
const PLACEHOLDER_TOKEN = "pegbzjju-pp-kyvurap";

/** The Turnstile widget in the element "turnstile-box". After a failure it tries again by itself. */
export function useCaptcha() {
  const isReady = ref(false);
  const isDegraded = ref(false);
  let widget: { turnstile: Turnstile; id: string } | undefined;
  let isGone = false;

  const degrade = () => {
    isDegraded.value = true;
  };

  function load() {
    const tooSlow = setTimeout(degrade, LOAD_LIMIT_MS);
    loadTurnstile()
      .then(render)
      .catch(degrade)
      .finally(() => clearTimeout(tooSlow));
  }

  function render(turnstile: Turnstile) {
    if (isGone || widget) return;
    isDegraded.value = false;
    const id = turnstile.render("#turnstile-box", {
      sitekey: TURNSTILE_SITE_KEY,
      callback: () => {
        isReady.value = true;
        isDegraded.value = false;
      },
      "expired-callback": () => {
        isReady.value = false;
      },
      "error-callback": degrade,
    });
    widget = { turnstile, id };
  }

  function getToken(): string {
    if (isDegraded.value) return PLACEHOLDER_TOKEN;
    try {
      return widget?.turnstile.getResponse(widget.id) ?? "";
    } catch {
      return "";
    }
  }

  /** The service accepts a token once, so another try needs another token. */
  function renew() {
    isReady.value = false;
    // The network may be back by now.
    if (!widget) return load();
    try {
      widget.turnstile.reset(widget.id);
    } catch {
      degrade();
    }
  }

  function remove() {
    isGone = true;
    widget?.turnstile.remove(widget.id);
    widget = undefined;
  }

  onMounted(load);
  onUnmounted(remove);
  return { isReady, isDegraded, getToken, renew, remove };
}

function loadTurnstile(): Promise<Turnstile> {
  return new Promise((resolve, reject) => {
    // Links within the site load no new document, so the script of an earlier visit is still there.
    if (window.turnstile) return resolve(window.turnstile);
    const script = Object.assign(document.createElement("script"), { src: SCRIPT_URL, async: true });
    script.onload = () => (window.turnstile ? resolve(window.turnstile) : reject());
    script.onerror = reject;
    document.head.append(script);
  });
}
