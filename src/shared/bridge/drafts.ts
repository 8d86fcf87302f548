/** Whose drafts they are. */
export interface DraftOwner {
  /** The roster entry; on the web the deployment's address. */
  instanceId: string
  userId: string
}

/** A chat's draft as somebody has just written it; empty when nothing is left of it. */
export interface DraftChange extends DraftOwner {
  /** Its window hears by this name what has become of it. */
  id?: string
  chat: string
  text: string
  /** It was sent from there, and nobody has taken it yet. It becomes a draft again if the program ends before. */
  isSent?: boolean
  /** What stood there before: whatever others have changed meanwhile stays. Without it, nothing of that does. */
  before?: string
}
