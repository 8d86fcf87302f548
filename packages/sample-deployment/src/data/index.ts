/*
 * Builds the in-memory state of a deployment and wires its stores together. The knowledge store,
 * access desk and inbox are made first, because later stores take them as arguments; the remaining
 * records start as empty lists, empty maps or neutral settings. Stores share the same clock, and
 * some share the people list and the event hub, so a change made through one is seen by the
 * others. Code that must wait for a person's answer awaits `decision`, and `decided` releases it.
 */
import type { DeploymentClock } from '../clock.ts'
import { notFound } from '../http/errors.ts'
import type { Settings } from '../settings.ts'
import { workAt } from '../stories/workflowSteps.ts'
import type { EventHub } from '../sockets/eventHub.ts'
import { createAccessDesk, type AccessDesk } from './access/desk.ts'
import {
  noOAuthClient,
  type EmailSetup,
  type ErrorReporting,
  type Invite,
  type OAuthClient,
} from './administration.ts'
import {
  noModelChoice,
  type AiProvider,
  type ModelChoiceSettings,
  type ModelSelection,
} from './aiProviders.ts'
import type { Agent } from './agents.ts'
import { createRuleBook, type RuleBook } from './autoReviewRules.ts'
import { type BlueprintStore, createBlueprintStore } from './blueprints.ts'
import { createBuilderStore, type BuilderStore } from './builder.ts'
import type { CalendarData } from './calendar.ts'
import { createChatStore, type ChatStore } from './chats.ts'
import { createConnectionLog, type ConnectionLog } from './connectionLog.ts'
import {
  createToolServerStore,
  type AccountConnection,
  type ToolServerStore,
  type WorkspaceApp,
} from './connections.ts'
import type { EmailDraft } from './emailDrafts.ts'
import { createInbox, type Inbox } from './inbox.ts'
import { createClassificationDesk, type ClassificationDesk } from './knowledge/classification.ts'
import { createKnowledgeStore, type KnowledgeStore } from './knowledge/store.ts'
import type { LocalConnection } from './localBridge.ts'
import { createLocalOperations, type LocalOperations } from './localOperations.ts'
import type { Person } from './people.ts'
import { createRunStore, type RunStore } from './runs.ts'
import type { Schedule } from './schedules.ts'
import type { DroppedBatch, Pin, StagedAttachment } from './uploads.ts'
import { createWorkflowBuilderStore, type WorkflowBuilderStore } from './workflowBuilder.ts'
import { createWorkflowRunStore, type WorkflowRunStore } from './workflowRuns/store.ts'
import { createWebhookStore, type WebhookStore } from './webhooks.ts'
import { createWorkflowStore, type WorkflowStore } from './workflows.ts'

/** Everything the deployment keeps, as plain records and the stores that look after some of them. */
export interface Data {
  people: Person[]
  /**
   * Throws a not-found error for an unknown id, whereas `personWithEmail` returns undefined and
   * leaves the case to its caller.
   */
  person(id: string): Person
  personWithEmail(email: string): Person | undefined
  knowledge: KnowledgeStore
  classification: ClassificationDesk
  access: AccessDesk
  chats: ChatStore
  runs: RunStore
  inbox: Inbox
  rules: RuleBook
  builder: BuilderStore
  agents: Agent[]
  schedules: Schedule[]
  /** What schedules were before their last change, by their ids. */
  earlierSchedules: Map<string, Schedule>
  /** What commands on people's computers printed, by the operation's id. */
  localOutputs: Map<string, { user_id: string; output: string }>
  /** What agents do in those folders. */
  localOperations: LocalOperations
  /** The folder that each conversation may use, by its id. */
  localConnections: Map<string, LocalConnection>
  calendar: CalendarData

  attachments: StagedAttachment[]
  emailDrafts: EmailDraft[]
  fileDrops: DroppedBatch[]
  workflows: WorkflowStore
  workflowRuns: WorkflowRunStore
  webhooks: WebhookStore
  blueprints: BlueprintStore
  workflowBuilder: WorkflowBuilderStore
  pins: Pin[]

  connections: AccountConnection[]
  toolServers: ToolServerStore
  connectionLog: ConnectionLog
  /** By the person's id. */
  telegram: Map<string, { telegram_user_id: number; connected_at: string }>
  /** Person to the label of their Slack connection. */
  slack: Map<string, string>

  invites: Invite[]
  emailSetup: EmailSetup
  errorReporting: ErrorReporting
  aiProviders: AiProvider[]
  models: Record<'chat' | 'image' | 'small' | 'review', ModelSelection>
  veskEnabled: boolean
  modelChoice: ModelChoiceSettings
  workspaceApps: WorkspaceApp[]
  /** Search and image services that an administrator can install. */
  toolProviders: { app_key: string; label: string; kind: 'search' | 'images'; url: string }[]
  /**
   * Both keys start with the same object, so put a new client in place of an entry instead of
   * writing to its fields.
   */
  oauth: { google: OAuthClient; microsoft: OAuthClient }
  accessChats: { id: string; messages: { id: string; role: string; content: string }[] }[]

  /** Waits until a person decides an approval or a proposal. */
  decision(id: string): Promise<'allow' | 'deny'>
  decided(id: string, decision: 'allow' | 'deny'): void
}

/**
 * One object stands for all four uses in `models`, and for every deployment made in this process.
 * Change a selection by assigning a new object; writing to its fields would change the others as
 * well.
 */
const noModel: ModelSelection = { provider_config_id: null, model: null }

/** A deployment on its first day: nobody and nothing in it. */
export function createEmptyData(
  clock: DeploymentClock,
  events: EventHub,
  settings: Settings,
): Data {
  // This very array goes to the knowledge store and the access desk, and the lookups below close
  // over it. Add people to it in place: assigning a new array to `people` on the result would
  // leave all of these with the old one.
  const people: Person[] = []
  // A function and not a constant, so that a change to the settings counts from the next call on.
  const isAccessManaged = () => settings.accessManagement === 'active'
  // The callback names `access`, which is declared only further down because the access desk
  // itself needs the knowledge store. This works as long as the callback first runs after both
  // exist; reading `access` any earlier would throw a ReferenceError.
  const knowledge = createKnowledgeStore(clock, events, people, (user) => {
    const capability = 'use_company_wide_search'
    // Without active access management the capability counts as granted to everyone. With it, a
    // person needs "use_company_wide_search" among their capabilities, and in both cases the
    // result is still false while `companyWideSearch` is off.
    const isGranted = !isAccessManaged() || access.capabilitiesOf(user).includes(capability)
    return settings.companyWideSearch && isGranted
  })
  const access = createAccessDesk(clock, events, people, knowledge, settings)
  const inbox = createInbox(clock, events)
  // Holds one resolver for each id. A second wait on the same id replaces the first resolver, and
  // the first promise then stays pending, so let one caller wait for an id at a time.
  const waiting = new Map<string, (decision: 'allow' | 'deny') => void>()
  // A named function because it is also passed to the workflow and run stores below, which then
  // look people up in the same list.
  function person(id: string) {
    const found = people.find((each) => each.id === id)
    if (!found) throw notFound('No such person')
    return found
  }
  return {
    people,
    person,
    personWithEmail: (email) =>
      people.find((person) => person.email === email.trim().toLowerCase()),
    knowledge,
    classification: createClassificationDesk(knowledge, clock),
    access,
    chats: createChatStore(clock),
    runs: createRunStore(clock),
    inbox,
    rules: createRuleBook(clock),
    builder: createBuilderStore(clock),
    agents: [],
    schedules: [],
    earlierSchedules: new Map(),
    localOutputs: new Map(),
    localConnections: new Map(),
    localOperations: createLocalOperations(clock),
    calendar: { sources: [], events: [], pageSize: 100 },
    attachments: [],
    emailDrafts: [],
    fileDrops: [],
    workflows: createWorkflowStore(clock, knowledge, person, settings),
    workflowRuns: createWorkflowRunStore({ clock, inbox, person, workAt }),
    webhooks: createWebhookStore(clock),
    blueprints: createBlueprintStore(),
    workflowBuilder: createWorkflowBuilderStore(clock),
    pins: [],
    connections: [],
    toolServers: createToolServerStore(),
    connectionLog: createConnectionLog(clock),
    telegram: new Map(),
    slack: new Map(),
    invites: [],
    emailSetup: {
      provider: 'resend',
      sender_name: settings.name,
      from_address: 'hello@northlight.example',
      api_key: null,
      enabled: false,
      status: 'unverified',
      last_validated_at: null,
      last_validation_error: null,
    },
    errorReporting: { mode: 'environment', dsn: null, environment: false },
    aiProviders: [],
    models: { chat: noModel, image: noModel, small: noModel, review: noModel },
    veskEnabled: false,
    modelChoice: noModelChoice,
    workspaceApps: [],
    toolProviders: [],
    oauth: { google: noOAuthClient, microsoft: noOAuthClient },
    accessChats: [],
    // The promise's function runs at once, so the resolver is registered before `decision`
    // returns, and an answer that follows directly still finds it.
    decision: (id) => new Promise((decide) => waiting.set(id, decide)),
    // An answer for an id that nobody waits for is dropped and not remembered, so the wait has to
    // begin first. Removing the resolver makes a repeated answer do nothing.
    decided(id, decision) {
      waiting.get(id)?.(decision)
      waiting.delete(id)
    },
  }
}
