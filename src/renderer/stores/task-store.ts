// Two roads feed this store, and either alone brings a task to its end: the events answer at once, and the
// polled list is the authority. A host's tasks reach a partner machine through the list only.

import { invoke, invokeLocal } from "@renderer/lib/requests/invoke";
import type { TaskInfo, TaskType } from "@shared/types";
import { create } from "zustand";
import { isPartnerMachine, refreshPartnerCopy, useRemoteStore } from "./remote-store";
import {
  applyTerminalEvent,
  cancelledCount,
  type EndedTask,
  endFromHistory,
  failureCount,
  mergeTaskSnapshot,
  newRunningTask,
  resumesByItself,
  runningTasks,
  type TaskEnd,
  type TaskMaps,
  type TerminalEvent,
  type TrackedTask,
  terminalToastText,
} from "./task-core";
import { toastError, toastInfo, toastSuccess } from "./toast-store";

interface TaskState extends TaskMaps {
  /** Called once; never fails. */
  init(): Promise<void>;
  refreshSnapshot(): Promise<void>;
  /** The task stays running, marked as cancelling, until its end arrives. */
  cancel(taskId: string): Promise<void>;
}

const POLL_MS = 1500;
const RETAIN_MS = 30_000;
/** Of the host's runs, the latest first. Each brings its whole result. */
const HISTORY_LENGTH = 10;
/** Those that write images or vectors. The partner's copy of 100,000 designs takes minutes to pull. */
const LIBRARY_TASKS: readonly string[] = ["import", "sync", "rebuild-vectors"] satisfies TaskType[];

const notified = new Set<string>();
const seenTerminal = new Set<string>();
/** Tasks of this machine's own main process. The host would accept their cancellation and do nothing. */
const localTaskIds = new Set<string>();
/** By task type: a page runs one task at a time. */
const claimedIds = new Map<string, Promise<string | null>>();

export const useTaskStore = create<TaskState>((_set, get) => ({
  tasks: {},
  results: {},

  async init() {
    subscribeToTaskEvents();
    useRemoteStore.subscribe(({ status }, previous) => {
      if (status?.mode !== previous.status?.mode) void get().refreshSnapshot();
    });
    await get().refreshSnapshot();
    setInterval(reconcile, POLL_MS);
  },
  async refreshSnapshot() {
    mergeSnapshot((await fetchTasks()) ?? []);
  },
  async cancel(taskId) {
    const send = localTaskIds.has(taskId) ? invokeLocal : invoke;
    markCancelling(taskId, true);
    try {
      await send("tasks:cancel", { taskId });
    } catch (error) {
      markCancelling(taskId, false);
      throw error;
    }
  },
}));

function subscribeToTaskEvents(): void {
  window.api.on("task:started", ({ taskId, type }) => {
    localTaskIds.add(taskId);
    const held = useTaskStore.getState().tasks[taskId];
    if (!held || held.status === "running") putTask(newRunningTask(taskId, type, Date.now()));
  });
  window.api.on("task:progress", (progress) => {
    const held = useTaskStore.getState().tasks[progress.taskId];
    if (held) putTask({ ...held, progress });
  });
  window.api.on("task:finished", (event) => handleTerminal({ ...event, status: "finished" }));
  window.api.on("task:failed", (event) => handleTerminal({ ...event, status: "failed" }));
  window.api.on("task:cancelled", (event) => handleTerminal({ ...event, status: "cancelled" }));
}

export function putTask(task: TrackedTask): void {
  useTaskStore.setState(({ tasks }) => ({ tasks: { ...tasks, [task.taskId]: task } }));
}

/** Whether closing the program would cut a task off for good; a host's tasks go on without this machine. */
export function runsOwnTask(): boolean {
  const running = runningTasks(useTaskStore.getState().tasks);
  return running.some((task) => localTaskIds.has(task.taskId) && !resumesByItself(task));
}

function markCancelling(taskId: string, isCancelling: boolean): void {
  const held = useTaskStore.getState().tasks[taskId];
  if (held) putTask({ ...held, isCancelling });
}

function handleTerminal(event: Omit<TerminalEvent, "now">): void {
  const { shouldNotify, ...maps } = applyTerminalEvent(
    useTaskStore.getState(),
    { ...event, now: Date.now() },
    notified,
  );
  useTaskStore.setState(maps);
  seenTerminal.add(event.taskId);
  if (shouldNotify) void announceEnd(event);
  scheduleCleanup(event.taskId);
}

/**
 * The caller tells the user when this task has finished; a failure or a cancellation is still told here.
 * The id is a promise because a quick task finishes before its submission is answered.
 */
export function claimAnnouncement(type: TaskType, taskId: Promise<string | null>): void {
  claimedIds.set(type, taskId);
}

async function announceEnd(end: TaskEnd & { taskId: string }): Promise<void> {
  const claimedId = end.status === "finished" && claimedIds.get(end.type ?? "");
  if (claimedId && (await claimedId) === end.taskId) return;

  const finished = failureCount(end) > 0 ? toastError : cancelledCount(end) > 0 ? toastInfo : toastSuccess;
  const toast = { finished, failed: toastError, cancelled: toastInfo }[end.status];
  toast(terminalToastText(end));
}

function scheduleCleanup(taskId: string): void {
  setTimeout(() => {
    if (useTaskStore.getState().tasks[taskId]?.status !== "running") forgetTask(taskId);
  }, RETAIN_MS);
}

function forgetTask(taskId: string): void {
  const { [taskId]: task, ...tasks } = useTaskStore.getState().tasks;
  const { [taskId]: _result, ...results } = useTaskStore.getState().results;
  if (task) useTaskStore.setState({ tasks, results });
}

async function reconcile(): Promise<void> {
  // Taken first: a task that starts while the request is under way need not be in its answer.
  const expected = runningTasks(useTaskStore.getState().tasks).filter(
    ({ taskId }) => !isPartnerMachine() || !localTaskIds.has(taskId),
  );
  const list = await fetchTasks();
  if (!list) return;

  const lost = expected.filter((task) => !list.some(({ taskId }) => taskId === task.taskId));
  for (const task of mergeSnapshot([...list, ...(await findEnds(lost))])) {
    if (!notified.has(task.taskId)) void announceEnd(task);
    notified.add(task.taskId);
    if (changedHostLibrary(task)) refreshPartnerCopy();
  }
}

/** None after a failure: the tasks stay running until the next poll has asked again. */
async function findEnds(lost: TrackedTask[]): Promise<EndedTask[]> {
  if (lost.length === 0) return [];
  const history = await invoke("tasks:history", { limit: HISTORY_LENGTH }).catch(() => null);
  return history ? lost.map((task) => endFromHistory(task, history)) : [];
}

function changedHostLibrary({ type, status }: EndedTask): boolean {
  const isRemote = useRemoteStore.getState().status?.mode === "remote";
  return isRemote && LIBRARY_TASKS.includes(type) && status !== "failed";
}

/** Null after a failure: the next poll asks again. */
async function fetchTasks(): Promise<TaskInfo[] | null> {
  const isOwnList = !isPartnerMachine();
  const { tasks } = useTaskStore.getState();
  const collectedIds = [...seenTerminal].filter((taskId) => tasks[taskId]?.status !== "running");
  const list = await invoke("tasks:list", { collectedIds }).catch(() => null);
  if (isOwnList) for (const { taskId } of list ?? []) localTaskIds.add(taskId);
  return list;
}

/** Returns the tasks that the list shows to have ended since the page last heard of them. */
function mergeSnapshot(list: TaskInfo[]): EndedTask[] {
  const { tasks, results, changed, terminalIds, transitions } = mergeTaskSnapshot(
    useTaskStore.getState(),
    list,
    seenTerminal,
  );
  if (changed) useTaskStore.setState({ tasks, results });
  terminalIds.forEach(scheduleCleanup);
  return transitions;
}
