export interface UpdaterState {
  /** An update is being downloaded. */
  installing: boolean
  readyForRestart: boolean
  error: string | null
  /** `error` reports a failed check rather than a failed download. */
  checkError?: true
  /** The new version must be downloaded by hand. */
  manualDownloadRequired?: boolean
}

export interface InstallResult {
  success: boolean
  error?: string
}
