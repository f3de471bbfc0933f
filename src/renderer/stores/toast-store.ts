import { timeOfDay } from "@renderer/lib/format/local-time";
import { errorMessage } from "@shared/errors";
import { create } from "zustand";

type ToastKind = "error" | "success" | "info";

export interface ToastItem {
  id: number;
  kind: ToastKind;
  message: string;
  /** Milliseconds on the screen, or null for a toast that never leaves by itself. */
  remaining: number | null;
}

export interface NotificationEntry {
  id: number;
  kind: ToastKind;
  message: string;
  /** Local "HH:mm:ss". */
  at: string;
}

interface ToastState {
  /** On the screen, newest first. */
  toasts: ToastItem[];
  /** Newest first. */
  history: NotificationEntry[];
  /** An id rather than a count, because the history's length stops growing at its cap and falls when cleared. */
  lastSeenId: number;
  push(kind: ToastKind, message: string): void;
  remove(id: number): void;
  markSeen(): void;
  clearHistory(): void;
}

const VISIBLE_CAP = 3;
export const HISTORY_CAP = 500;
const DURATIONS_MS = { error: null, success: 4000, info: 6000 };

let lastId = 0;
const timers = new Map<number, ReturnType<typeof setTimeout>>();

export const useToastStore = create<ToastState>((set, get) => ({
  toasts: [],
  history: [],
  lastSeenId: 0,

  push(kind, message) {
    const id = ++lastId;
    // A repeated message takes the place of its twin, and so does not push other toasts off the screen.
    const twin = get().toasts.find((toast) => toast.kind === kind && toast.message === message);
    if (twin) get().remove(twin.id);
    set(({ toasts, history }) => ({
      toasts: [{ id, kind, message, remaining: DURATIONS_MS[kind] }, ...toasts].slice(0, VISIBLE_CAP),
      history: [{ id, kind, message, at: timeOfDay(new Date()) }, ...history].slice(0, HISTORY_CAP),
    }));
    resumeToast(id);
  },
  remove(id) {
    pauseToast(id);
    set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }));
  },
  markSeen: () => set({ lastSeenId: lastId }),
  clearHistory: () => set({ history: [] }),
}));

export const toastError = (message: string) => useToastStore.getState().push("error", message);
/** Shows the message of whatever was thrown. */
export const toastFailure = (error: unknown) => toastError(errorMessage(error));
export const toastSuccess = (message: string) => useToastStore.getState().push("success", message);
export const toastInfo = (message: string) => useToastStore.getState().push("info", message);

export function pauseToast(id: number): void {
  clearTimeout(timers.get(id));
  timers.delete(id);
}

/** Starts the toast's countdown from the beginning, unless it is running. */
export function resumeToast(id: number): void {
  const { toasts, remove } = useToastStore.getState();
  const remaining = toasts.find((toast) => toast.id === id)?.remaining;
  if (!remaining || timers.has(id)) return;
  timers.set(
    id,
    setTimeout(() => remove(id), remaining),
  );
}

export function unseenCount({ history, lastSeenId }: ToastState): number {
  return history.filter((entry) => entry.id > lastSeenId).length;
}
