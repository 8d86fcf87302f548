/** What a deployment takes per file when it does not say, and always where the file passes through it. */
export const MAX_UPLOAD_BYTES = 150 * 1024 ** 2
