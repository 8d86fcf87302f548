/** Whose drafts they are. */
export interface DraftOwner {
  /** The roster entry; on the web the deployment's address. */
  instanceId: string
  userId: string
}

/** A chat's draft as somebody has just written it; empty when nothing is left of it. */
export interface DraftChange extends DraftOwner {
  chat: string
  text: string
  /** It was sent from there, and nobody has taken it yet. It becomes a draft again if the program ends before. */
  isSent?: boolean
  /** What of it has just come back from a window that is gone. */
  returned?: string
}
