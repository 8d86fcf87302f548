/** What a deployment takes per file when it does not say, and always where the file passes through it. */
export const MAX_UPLOAD_BYTES = 150 * 1024 ** 2

/** One file of a file drop, and all of one batch together. */
export const MAX_FILE_DROP_BYTES = 10 * 1024 ** 2
export const MAX_FILE_DROP_BATCH_BYTES = 50 * 1024 ** 2
