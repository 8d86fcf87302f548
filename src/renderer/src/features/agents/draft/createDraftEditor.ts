import { type Check, having, listOf, text } from '@shared/json/checks'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { whenPageCloses } from '@renderer/kit/lib/whenPageCloses'
import {
  type AgentCapabilities,
  type AgentCatalogItem,
  type AgentDraft,
  isCapabilities,
  isModelPolicy,
  isThinkingPolicy,
} from '@renderer/services/loomwell/agents/agentRecords'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import { openDraftOf } from '../catalogue/agentRecord'
import type { AgentCatalogue } from '../catalogue/createAgentCatalogue'
import { FIELD_LABELS } from './changes'
import { type DraftForm, fieldsOf, type FormField, formOf, isSaved, mergeForms } from './draftForm'

export interface DraftEditorState {
  /** As it was last known. Null until the draft is open, and once the agent was deleted. */
  readonly agent: AgentCatalogItem | null
  /** As it was last known. Null until it is open. */
  readonly draft: AgentDraft | null
  /** The draft on which the form stands. */
  readonly base: DraftForm | null
  readonly form: DraftForm | null
  /** The draft is gone, and something typed is left of it. The next update begins another one. */
  readonly isGone: boolean
  /** There is nothing left to edit. */
  readonly isOver: boolean
  /** What people should know of edits that met others. */
  readonly notice: string
  /** The fields in which the person's version stands in place of another. */
  readonly conflicts: readonly FormField[]
}

/** The form of one agent. What is typed lasts until it is saved or discarded, whoever else writes meanwhile. */
export interface DraftEditor {
  readonly store: ReadableStore<DraftEditorState>
  start(): () => void
  change(form: DraftForm): void
  /** Saves what was typed and commits the draft. */
  update(): Promise<boolean>
  discard(): Promise<boolean>
}

/** The version that has kept it may have known fewer capabilities. */
interface EarlierForm extends Omit<DraftForm, 'capabilities'> {
  readonly capabilities: AgentCapabilities
}
interface KeptForm {
  base: EarlierForm
  form: EarlierForm
}

const isForm: Check<EarlierForm> = having({
  name: text,
  description: text,
  instructions: text,
  model_policy: isModelPolicy,
  thinking_policy: isThinkingPolicy,
  capabilities: isCapabilities,
  mcp_connector_ids: listOf(text),
})
const isKept: Check<KeptForm> = having({ base: isForm, form: isForm })

const KEEP_AFTER_MS = 300

/** Whether something was typed into the form of this agent that its draft does not have yet. */
export async function hasUnsavedForm(connection: Connection, selector: string): Promise<boolean> {
  return (await keptValuesOf(connection, 'agent', isKept).read(selector)).length > 0
}

export async function forgetUnsavedForm(connection: Connection, selector: string): Promise<void> {
  const kept = keptValuesOf(connection, 'agent', isKept)
  await kept.read(selector)
  kept.keep(selector, null)
}

export const isDirty = ({ base, form }: Pick<DraftEditorState, 'base' | 'form'>): boolean =>
  !hasSameContent(base, form)

/** Whether the deployment would take the draft as it is. */
export const isCommittable = ({ draft_version, validation_status }: AgentDraft): boolean =>
  draft_version >= 1 && validation_status === 'valid'

interface DraftEditorHost {
  connection: Connection
  catalogue: AgentCatalogue
  selector: string
  /** The chat with the Builder that is open beside the form. */
  builderChatId(): string | null
}

export function createDraftEditor({
  connection,
  catalogue,
  selector,
  builderChatId,
}: DraftEditorHost): DraftEditor {
  const { clock } = connection
  const kept = keptValuesOf(connection, 'agent', isKept)
  const store = createStore<DraftEditorState>()(() => ({
    agent: null,
    draft: null,
    base: null,
    form: null,
    isGone: false,
    isOver: false,
    notice: '',
    conflicts: [],
  }))
  /** What an earlier visit has left, until there is a draft to put it on. */
  let left: readonly KeptForm[] = []
  let cancelKeeping: (() => void) | null = null

  const groups = () => catalogue.choices.capabilities.store.getState().data ?? []

  function keep() {
    cancelKeeping?.()
    cancelKeeping = null
    const { base, form } = store.getState()
    kept.keep(selector, base && form && !hasSameContent(base, form) ? { base, form } : null)
  }
  /** Also while somebody types on without a pause. */
  function keepSoon() {
    cancelKeeping ??= clock.after(KEEP_AFTER_MS, keep)
  }

  /** Takes over what the catalogue has now, and leaves what was typed where it is. */
  function follow() {
    const state = store.getState()
    const agent = catalogue.find(selector)
    const draft = agent ? openDraftOf(agent) : null
    if (draft) return takeDraft(agent ?? null, draft)
    if (!state.form) return store.setState({ agent: agent ?? state.agent })
    if (isDirty(state)) store.setState({ isGone: true, agent: agent ?? null })
    else store.setState({ isOver: true })
  }

  function takeDraft(agent: AgentCatalogItem | null, draft: AgentDraft) {
    const { base, conflicts: known, form } = store.getState()
    const newer = formOf(draft, groups())
    const whole = (earlier: EarlierForm): DraftForm => ({
      ...earlier,
      capabilities: { ...newer.capabilities, ...earlier.capabilities },
    })
    const earlier = left.map((edit) => ({ base: whole(edit.base), form: whole(edit.form) }))
    const edits = [...(base && form ? [{ base, form }] : []), ...earlier]
    const met = new Set<FormField>(known)
    let next = newer
    for (const edit of edits) {
      const merged = mergeForms(edit.base, edit.form, next)
      next = merged.form
      merged.conflicts.forEach((field) => met.add(field))
    }
    const isNewer = !hasSameContent(base, newer)
    const conflicts = [...met].filter((field) => !hasSameContent(newer[field], next[field]))
    store.setState({
      agent,
      draft,
      base: newer,
      form: hasSameContent(form, next) ? form : next,
      isGone: false,
      ...(isNewer && { notice: noticeOf(conflicts), conflicts }),
    })
    if (left.length > 0 || (isNewer && edits.length > 0)) keepSoon()
    left = []
  }

  function finish() {
    const { base } = store.getState()
    store.setState({ form: base, isOver: true })
    keep()
  }

  /**
   * Whoever saves finds a draft that is gone by then begun anew, with what they have typed. Where others have committed
   * something else, they see it first.
   */
  async function save(): Promise<boolean> {
    for (let attempt = 0; attempt < 2; attempt += 1) {
      if (store.getState().isGone) {
        if (!(await catalogue.openDraft(selector))) return false
        if (store.getState().conflicts.length > 0) return false
      }
      const { draft, form } = store.getState()
      if (!draft || !form) return false
      if (isSaved(form, draft)) return true
      if (await catalogue.saveDraft(selector, fieldsOf(form))) return true
      if (!store.getState().isGone) return false
    }
    return false
  }

  return {
    store,
    start() {
      const stops = [
        catalogue.agents.store.subscribe(follow),
        catalogue.choices.capabilities.store.subscribe(follow),
        whenPageCloses(() => cancelKeeping && keep()),
      ]
      void kept.read(selector).then((found) => {
        left = found
        follow()
      })
      return () => {
        stops.forEach((stop) => stop())
        if (cancelKeeping) keep()
        // A draft that was only looked at leaves nothing behind.
        const state = store.getState()
        if (state.draft && !isDirty(state)) void catalogue.closeDraft(selector)
      }
    },
    change(form) {
      store.setState({ form })
      keepSoon()
    },
    async update() {
      const { form, draft, isGone } = store.getState()
      if (!form?.name.trim() || !draft) return false
      if (!isGone && isSaved(form, draft) && !isCommittable(draft)) return false
      const { name, description } = form
      store.setState({ form: { ...form, name: name.trim(), description: description.trim() } })
      if (!(await save()) || !(await catalogue.commitDraft(selector, builderChatId()))) return false
      finish()
      return true
    },
    async discard() {
      const { draft, isGone } = store.getState()
      const isStored = !isGone && draft !== null && draft.draft_version >= 1
      if (isStored && !(await catalogue.discardDraft(selector))) return false
      finish()
      return true
    },
  }
}

function noticeOf(fields: readonly FormField[]): string {
  if (fields.length === 0) return ''
  const names = new Intl.ListFormat('en').format(fields.map((field) => FIELD_LABELS[field]))
  return `${names} changed elsewhere, too. Your version stays here until you update or discard it.`
}
