/** What a deployment takes per file when it does not say. */
export const MAX_UPLOAD_BYTES = 150 * 1024 ** 2
