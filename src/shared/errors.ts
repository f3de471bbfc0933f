/** Every code that the application raises, in code-unit order ("_" sorts after the capital letters). */
export const APP_ERROR_CODES = [
  "E_BLEED_SHAPE_UNSUPPORTED",
  "E_BLEED_TOO_LARGE",
  "E_CANCELLED",
  "E_CHANNEL_NOT_ALLOWED",
  "E_CODE_EXHAUSTED",
  "E_COMPRESS_UNACHIEVABLE",
  "E_CONVERT_NO_VALID_IMAGES",
  "E_DB_HAS_IMAGES",
  "E_DB_NOT_FOUND",
  "E_DB_NO_SIZE",
  "E_DUPLICATE_CODE",
  "E_EMBED_UNAVAILABLE",
  "E_FS_BAD_PATH",
  "E_FS_DISK_FULL",
  "E_FS_LOCKED",
  "E_FS_NOT_FOUND",
  "E_FS_NO_LIBRARY_ROOT",
  "E_FS_WRITE",
  "E_IMAGE_DAMAGED",
  "E_IMAGE_TOO_LARGE",
  "E_INVALID_STAGE_DIR",
  "E_LABEL_MERGE_SELF",
  "E_LABEL_NAME_REQUIRED",
  "E_LIB_NOT_CONFIGURED",
  "E_MODEL",
  "E_NOT_FOUND",
  "E_NO_LOGS",
  "E_NO_RESULT",
  "E_NO_SELECTED",
  "E_NO_TARGET",
  "E_NO_UPLOADER",
  "E_PARAM",
  "E_PROXY_DECODE_FAILED",
  "E_REMOTE_BACKUP_FAILED",
  "E_REMOTE_BAD_SERVER",
  "E_REMOTE_BAD_TOKEN",
  "E_REMOTE_BAD_URL",
  "E_REMOTE_DISCONNECTED",
  "E_REMOTE_NOT_CONNECTED",
  "E_REMOTE_PATH_NOT_ALLOWED",
  "E_REMOTE_READONLY",
  "E_REMOTE_UNREACHABLE",
  "E_REMOTE_UNSUPPORTED",
  "E_SERVER_NOT_READY",
  "E_SESSION_NOT_FOUND",
  "E_SNAPSHOT_DB",
  "E_SNAPSHOT_TABLE",
  "E_SNAPSHOT_UNSTABLE",
  "E_SNAPSHOT_UNSUPPORTED",
  "E_SNAPSHOT_VEC",
  "E_STATE",
  "E_TASK_CANCELLED",
  "E_TASK_INTERRUPTED",
  "E_TASK_RUNNING",
  "E_TEMPLATE_BAD_FORMAT",
  "E_TEMPLATE_NOT_FOUND",
  "E_TEMPLATE_NO_ALPHA",
  "E_TEMPLATE_NO_PRESET",
  "E_TEMPLATE_SIZE_MISMATCH",
  "E_UNAUTHORIZED",
  "E_UNKNOWN",
  "E_UPDATE_BAD_URL",
  "E_UPLOAD_BAD_PARAMS",
  "E_UPLOAD_EMPTY",
  "E_UPLOAD_FAILED",
  "E_UPLOAD_REJECTED",
  "E_UPLOAD_STATUS_FAILED",
  "E_VERSION_MISMATCH",
] as const;

export type AppErrorCode = (typeof APP_ERROR_CODES)[number];

/** An expected failure. The message is the complete sentence that the user will read. */
export class AppError extends Error {
  override readonly name = "AppError";
  readonly code: AppErrorCode;
  /** The cause is in the log already, in one warning that stands for many such failures. */
  readonly quietLog: boolean;

  constructor(code: AppErrorCode, message: string, { quietLog = false }: { quietLog?: boolean } = {}) {
    super(message);
    this.code = code;
    this.quietLog = quietLog;
  }
}

export function shouldSilenceIpcLog(error: unknown): boolean {
  return error instanceof AppError && error.quietLog;
}

const DISK_FULL = {
  cause: "磁盘空间不足",
  // The last of the codes comes when the file that a database keeps beside itself cannot grow. The table of the
  // vectors has a text of its own for that.
  sign: /^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE) |error: No space left on device|sqlite-vec error: Could not insert a new vector chunk|磁盘空间不足/,
};

/** The failures of a disk that the user can do something about. libvips reports them in words only. */
const DISK_TROUBLES = [
  DISK_FULL,
  { cause: "磁盘读写出错，可能空间不足或连接不稳", sign: /^(EIO|SQLITE_IOERR\w*) / },
  { cause: "磁盘是只读的", sign: /^(EROFS|SQLITE_READONLY\w*) |error: Read-only file system/ },
  // A program that could not be started has the code too.
  {
    cause: "文件不存在，可能已被改名、移动或删除",
    sign: /^ENOENT ENOENT:|error: No such file or directory|Input file is missing/,
  },
  {
    cause: "文件正被其他程序占用，请关闭那个程序后重试",
    sign: /^EBUSY |error: The process cannot access the file/,
  },
  { cause: "没有访问权限", sign: /^EACCES |error: Permission denied/ },
  { cause: "文件名太长，请改短后重试", sign: /^ENAMETOOLONG / },
  // Windows also answers this for a file that another program holds open.
  { cause: "没有访问权限，或文件正被占用", sign: /^EPERM / },
  { cause: "文件打不开，可能已被移动、删除或占用", sign: /unable to open for read/ },
];

let logSystemText = (_text: string): void => {};

/** For the main process, whose log keeps the system's own words for trouble with the disk. */
export function logSystemTextsWith(log: (text: string) => void): void {
  logSystemText = log;
}

/** The message of whatever was thrown. Trouble with the disk is named in Chinese, in place of the system's text. */
export function errorMessage(error: unknown): string {
  const message = textField(error, "message") ?? String(error);
  if (error instanceof AppError) return message;

  const trouble = DISK_TROUBLES.find(({ sign }) => sign.test(`${errorCode(error)} ${message}`));
  // An error that has been wrapped, or has crossed to the page, has been through here before.
  if (!trouble || message.includes(trouble.cause)) return message;
  logSystemText(message);
  return trouble.cause;
}

export function isDiskFull(error: unknown): boolean {
  return DISK_FULL.sign.test(`${errorCode(error)} ${textField(error, "message")}`);
}

/** The code of whatever was thrown: one of ours, the system's ("ENOENT") or the database's. */
export function errorCode(error: unknown): string {
  return textField(error, "code") || "E_UNKNOWN";
}

function textField(error: unknown, field: "message" | "code"): string | undefined {
  const value: unknown = Reflect.get(Object(error), field);
  return typeof value === "string" ? value : undefined;
}
