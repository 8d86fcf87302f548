import type { Request } from '../../approvals/knowledgeRequests.ts'
import type { DeploymentClock } from '../../clock.ts'
import type { ChatMessage, Citation, Conversation, TurnPresentation } from '../../data/chats.ts'
import type { Data } from '../../data/index.ts'
import type { LocalResult, LocalTool } from '../../data/localOperations.ts'
import type { EventHub } from '../../sockets/eventHub.ts'
import type { Activity, Story, StoryAgent, StoryEntry } from '../agent.ts'

/** What an answer holds besides its text. */
export interface AnswerExtras {
  activities: Record<string, unknown>[]
  citations: Citation[]
  image_results?: ChatMessage['image_results']
  generated_documents?: ChatMessage['generated_documents']
  /** What the person might ask next. */
  quick_actions: string[]
}

/** The deployment, as far as stories look after its records themselves. */
export interface ChatWorld {
  readonly clock: DeploymentClock
  readonly data: Data
  readonly events: EventHub
  /** Where pictures from outside are. */
  readonly storage: { readonly origin: string }
}

/** What an agent can do in a conversation besides what every agent can. */
export interface ChatAgent extends StoryAgent {
  readonly turnId: string
  readonly conversation: Conversation
  readonly presentation: TurnPresentation
  readonly answer: AnswerExtras
  readonly world: ChatWorld
  /** Shows a tool call while it runs, then its outcome. */
  run(activity: Activity): Promise<void>
  /** Has other agents work, and waits for them. */
  delegate(tasks: Record<string, string>): Promise<string[]>
  /** Has the person's computer do something in the folder that they connected; `ok` says whether it did. */
  useFolder(tool: LocalTool, args: LocalResult): Promise<LocalResult>
  /** Has a command run in the folder that a person connected, and waits for their computer. */
  runLocally(command: string, output: string): Promise<void>
  /** Asks for something that it may not do alone, and does it after a Yes. */
  request(request: Request): Promise<boolean>
  /** Sends an event that has no verb of its own. */
  tell(type: string, payload?: Record<string, unknown>): void
  /** Takes up what somebody said while it worked. */
  hear(message: string): Promise<void>
}

export type ChatStory = Story<ChatAgent>
export type ChatStoryEntry = StoryEntry<ChatAgent>
