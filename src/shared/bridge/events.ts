/** A frame of a deployment's event socket, as forwarded to every window. */
export interface EventFrame {
  instanceId: string
  /** "knowledge", "notifications", "deployment"; control frames carry their own, or "unknown". */
  channel: string
  payload: Record<string, unknown>
}

export interface UploadProgressEvent {
  uploadId: string
  bytesSent: number
  totalBytes: number
  phase: 'uploading' | 'waiting' | 'done'
}

/** An account connect that ends in the browser. */
export interface IntegrationClaim {
  provider: 'google' | 'microsoft'
  claimId: string
}

/** It has come back through a link, and belongs to whoever began it, at that deployment. */
export interface ReturningClaim extends IntegrationClaim {
  instanceId: string
  userId: string
}

export interface ChatCompletion {
  conversationId: string
  assistantMessageId: string
  conversationTitle?: string
  accessToken: string
}

export interface ChatCompletionClick {
  conversationId: string
  accessToken: string
  /** Whose conversation it is, and on which deployment. */
  instanceId: string | null
  userId: string
}
