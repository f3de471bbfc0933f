// A reserved name that nobody can register, until the product web site has its own host.
const PRODUCT_SITE = "https://gravomi.example";

export const MANUAL_URL = `${PRODUCT_SITE}/manual/start.html`;

/** Takes the query keys `v` (the application's version) and `p` ("Mac", "Windows" or "Other"). */
export const FEEDBACK_URL = `${PRODUCT_SITE}/feedback.html`;
