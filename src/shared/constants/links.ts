// A reserved name that nobody can register, until the product web site has its own host.
const PRODUCT_SITE = "https://gravomi.example";

export const MANUAL_URL = `${PRODUCT_SITE}/manual/start.html`;
export const RISK_PACKAGE_GUIDE_URL = `${PRODUCT_SITE}/manual/infringement.html#own-pictures`;

/** Takes the query keys `v` (the application's version) and `p` ("Mac", "Windows" or "Other"). */
export const FEEDBACK_URL = `${PRODUCT_SITE}/feedback.html`;

// Reserved names too: whoever owned a made-up bucket or account could offer sellers an installer of their own.
/** The public folder that `scripts/publish-oss.mjs` fills. */
export const OSS_FEED_URL = "https://storage.gravomi.example/releases";

/** Asked in this order when the storage does not answer. */
export const GH_FALLBACK_FEEDS = ["https://github.gravomi.example/gravomi/gravomi/releases/latest/download/"];
