/** A file is held in memory, by the program and by the page. */
export const MAX_FILE_BYTES = 512 * 1024 ** 2

/** A file of the knowledge store as its deployment gives it out. */
export interface AssetContent {
  bytes: Uint8Array
  /** Empty when the deployment does not say. */
  contentType: string
  /** Under which access the person could read it: "ordinary" or "company_wide". */
  accessSource?: string
}

export const assetContentOf = (headers: Headers, bytes: Uint8Array): AssetContent => ({
  bytes,
  contentType: headers.get('Content-Type') ?? '',
  accessSource: headers.get('X-Loomwell-Access-Source') ?? undefined,
})
