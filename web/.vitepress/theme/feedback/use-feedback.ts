/*
 * Holds the feedback form's state and sends it to the endpoint. The fields start with defaults,
 * are overlaid once from the page's query string after mounting, and are posted together with the
 * captcha's token. The outcome decides what becomes of the widget: a failure renews it so that the
 * visitor can try again, a success removes it.
 */
import { computed, onMounted, reactive, ref } from "vue";
import { type Category, isCategory, MAX_LENGTH, MIN_CONTENT_LENGTH } from "../../../src/api/validate";
import { downloads } from "../downloads";
import { useCaptcha } from "./use-captcha";

type Submission = { state: "idle" | "submitting" | "succeeded" } | { state: "failed"; code: string };

export function useFeedback() {
  const captcha = useCaptcha();
  const submission = ref<Submission>({ state: "idle" });
  const fields = reactive({
    name: "",
    contact: "",
    category: "bug" as Category,
    content: "",
    version: downloads.version,
    platform: "",
  });
  // Waits for mounting because location exists in the browser, not while VitePress renders the
  // pages during the build.
  onMounted(() => Object.assign(fields, readPreset(location.search)));

  const canSubmit = computed(
    () =>
      fields.name.trim() !== "" &&
      fields.contact.trim() !== "" &&
      fields.content.trim().length >= MIN_CONTENT_LENGTH &&
      (captcha.isReady.value || captcha.isDegraded.value) &&
      submission.value.state !== "submitting",
  );

  async function submit() {
    if (!canSubmit.value) return;
    submission.value = { state: "submitting" };
    submission.value = await send({ ...fields, turnstileToken: captcha.getToken() });
    if (submission.value.state === "failed") captcha.renew();
    else captcha.remove();
  }

  return { fields, submission, isDegraded: captcha.isDegraded, canSubmit, submit };
}

/** The application opens the page with its version in "v" and the operating system in "p". */
function readPreset(search: string) {
  const query = new URLSearchParams(search);
  const category = query.get("category") ?? "";
  // "v1.2.3" becomes "1.2.3". Without a version the key is left out below, so Object.assign keeps
  // the default from downloads.
  const version = query.get("v")?.replace(/^v/i, "").slice(0, MAX_LENGTH.origin);
  return {
    ...(isCategory(category) && { category }),
    ...(version && { version }),
    platform: query.get("p")?.slice(0, MAX_LENGTH.origin) ?? "",
  };
}

async function send(body: Record<string, string>): Promise<Submission> {
  try {
    const response = await fetch("/api/feedback", {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(body),
    });
    const answer = await response.json();
    return answer?.ok === true
      ? { state: "succeeded" }
      : { state: "failed", code: answer?.code || "unknown" };
  } catch {
    // An answer that is not JSON, such as a proxy's HTML error page, ends here too.
    return { state: "failed", code: "network" };
  }
}
