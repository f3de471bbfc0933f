// The site's public addresses. Until the real ones exist they are reserved names that nobody can register:
// whoever owned a made-up bucket or account could offer sellers an installer of their own.

/** The public folder that the application's `scripts/publish-oss.mjs` fills. */
export const STORAGE_BASE = "https://storage.gravomi.example/releases";

export const REPOSITORY_URL = "https://github.gravomi.example/gravomi/gravomi";

export const FEEDBACK_MAILBOX = "feedback@gravomi.example";

/** Turnstile's published key for trying things out. A real secret accepts none of its tokens. */
export const TURNSTILE_SITE_KEY = "1x00000000000000000000AA";
