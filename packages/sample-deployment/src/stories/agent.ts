import type { Person } from '../data/people.ts'

/** Something that an agent does, with the members that its row is drawn from. */
export interface Activity {
  /** The kind of row, such as `search` or `file_read`. */
  activity: string
  message: string
  tool?: string
  operation_id?: string
  state?: 'queued' | 'running' | 'succeeded' | 'failed' | 'denied' | 'not_run' | 'uncertain'
  path?: string
  /** What a changed document held before and after. */
  comparison_ref?: { node_id: string; before_revision: string | null; after_revision: string }
  [member: string]: unknown
}

/** A change that a person has to allow first. */
export interface Proposal {
  tool: string
  path: string
  content: string
  /** Says what happens when it is nothing to a document. */
  summary?: string
}

/** Marks the place in an answer that a passage of a document supports. */
export type Cite = (passage: string) => string

export type FailureKind =
  | 'provider_error'
  | 'validation_error'
  | 'authorization_error'
  | 'approval_denied'
  | 'timed_out'
  | 'internal_error'
  | 'external_uncertain'

/** What an agent can do in a story. Everything takes its time, is shown as it happens, and is kept. */
export interface StoryAgent {
  /** The words that the agent was given. */
  readonly task: string
  readonly user: Person
  now(): number
  pause(ms: number): Promise<void>
  /** Waits for something that others do. */
  waitFor<T>(event: Promise<T>): Promise<T>
  think(text: string): Promise<void>
  /** Writes into the answer. What was written before the next activity is only its preamble. */
  say(text: string, wordsAtOnce?: number): Promise<void>
  /** Calls a tool. */
  call(activity: Activity): Promise<void>
  /** Shows a tool call that still runs; `call` it when it has ended. */
  show(activity: Activity): void
  search(words: string, tool?: 'searchDocuments' | 'web_search'): Promise<void>
  /** Reads a document, named by its path or its last part. */
  read(name: string): Promise<Cite>
  /** Writes a whole document, anew or over what is there. */
  save(path: string, content: string): Promise<void>
  /** Replaces lines of a document. Where that was done before, it is undone first. */
  edit(path: string, before: string, after: string): Promise<void>
  createFolder(path: string): Promise<void>
  /** Waits for a person to allow a change. */
  ask(proposal: Proposal): Promise<boolean>
  /** Throws the answer away and begins it anew. */
  startOver(details?: { message?: string; reason?: string }): Promise<void>
  fail(kind: FailureKind, message: string): Promise<never>
}

export type Story<Agent extends StoryAgent = StoryAgent> = (agent: Agent) => Promise<void>

/** A story and the word in a message that begins it. */
export interface StoryEntry<Agent extends StoryAgent = StoryAgent> {
  word: RegExp
  name: string
  /** Ends the sentence "The agent …". */
  does: string
  tell: Story<Agent>
}

/** The first story whose word is in the text. */
export const chooseStory = <Agent extends StoryAgent>(
  entries: readonly StoryEntry<Agent>[],
  text: string,
  otherwise: Story<Agent>,
): Story<Agent> => entries.find(({ word }) => word.test(text))?.tell ?? otherwise
