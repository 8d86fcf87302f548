/*
 * Renders the form in which one agent's draft is edited, compared, saved and discarded. What is
 * shown comes from the editor's store, while the catalogue's store tells whether a change is being
 * saved, which disables the fields. An edit travels up as a partial change, is merged into the
 * current form and handed to `editor.change`, and the store then renders the new form. Above the
 * fields stand edits made elsewhere that this version would replace, and below them the
 * differences from the active agent. Update and Discard run through one helper that restores the
 * focus afterwards.
 */
import { counted } from '@shared/text/counted'
import { type FormEvent, type ReactNode, type RefObject, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { TextArea, TextField } from '@renderer/kit/controls/TextField'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { Resource } from '@renderer/services/reading/useResource'
import { agentSelector } from '../catalogue/agentRecord'
import type { AgentCatalogue } from '../catalogue/createAgentCatalogue'
import './AgentDraftEditor.css'
import { CapabilityFields } from './CapabilityFields'
import { ChangeList } from './ChangeList'
import { draftChanges, type NameOf } from './changes'
import { ConnectorFields } from './ConnectorFields'
import {
  type DraftEditor,
  type DraftEditorState,
  isCommittable,
  isDirty,
} from './createDraftEditor'
import { draftDiff } from './draftDiff'
import { type DraftForm, isSaved } from './draftForm'
import { ModelFields } from './ModelFields'

interface AgentDraftEditorProps {
  editor: DraftEditor
  catalogue: AgentCatalogue
  connectorName: NameOf
  /** Stands above the buttons. */
  children: ReactNode
}

/**
 * Gives the reason shown on a disabled Update button; undefined enables it. The order matters: a
 * deleted agent and a missing name block even where the later checks would let the update pass.
 */
function whyNotUpdated({ agent, draft, form, isGone }: DraftEditorState): string | undefined {
  if (isGone && !agent) return 'This agent was deleted. Discard the draft.'
  // A name of spaces only counts as missing.
  if (!form?.name.trim()) return 'Give the agent a name first.'
  // Updating makes sense if the draft is gone and a new one can begin, if the form holds something
  // unsaved, or if the saved draft can still be committed.
  if (isGone || !draft || !isSaved(form, draft) || isCommittable(draft)) return undefined
  // A saved draft at version 3 that does not count as committable here is pointed to the list of
  // drafts; at version 0 nothing was ever stored.
  return draft.draft_version > 0
    ? 'There are no changes to save. You can commit the draft in the list of drafts.'
    : 'Nothing has changed yet.'
}

/** The form of an agent's draft. "Update" saves and commits it. */
export function AgentDraftEditor({
  editor,
  catalogue,
  connectorName,
  children,
}: AgentDraftEditorProps) {
  const state = useStore(editor.store)
  // Selects the one flag, so other changes in the catalogue's store do not render the form again.
  const isSaving = useStore(catalogue.store, (shown) => shown.isSaving)
  const element = useRef<HTMLFormElement>(null)
  // Stays null while there are no edits from elsewhere to show, hence the optional call in
  // `submit`.
  const others = useRef<HTMLElement>(null)
  const [isAsking, setIsAsking] = useState(false)
  const { agent, draft, form, isGone } = state
  // Has to stand below the hooks, which React needs in the same order on every render. From here
  // on `form` and `draft` are known to exist.
  if (!form || !draft) return <WaitingCard>Opening the draft…</WaitingCard>

  /** Controls that are disabled meanwhile drop the focus. */
  async function run(act: () => Promise<unknown>) {
    // Read before the action starts, because disabling the fieldset moves the focus away.
    const focused = document.activeElement
    await act()
    recoverFocus(focused, element.current)
  }
  function submit(event: FormEvent) {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault()
    void run(async () => {
      // What keeps it from being committed may stand above what is in view.
      if (!(await editor.update())) others.current?.scrollIntoView({ block: 'nearest' })
    })
  }
  function discard() {
    // Closes the dialog before the discard begins. When the button discards directly, no dialog is
    // open and this changes nothing.
    setIsAsking(false)
    void run(editor.discard)
  }
  // Decides whether Discard asks first: there is unsaved input, or the draft differs from the
  // agent as committed. An untouched draft goes without a question.
  const holdsChanges =
    isDirty(state) || (agent !== null && draftChanges(agent, draft, connectorName).length > 0)
  // With the agent gone, too, Update stays disabled; if only the draft is gone, Update can begin a
  // new one. The message below is chosen by this.
  const isDeleted = isGone && !agent
  // The fieldset disables the fields together while saving. The footer lies outside it, so its
  // buttons carry their own waiting state and reasons. Discard, for example, is disabled at draft
  // version 0 as long as nothing unsaved was typed.
  return (
    <form ref={element} className="draft-editor" aria-label="Draft editor" onSubmit={submit}>
      <fieldset className="draft-fields" disabled={isSaving}>
        <OtherEdits ref={others} {...{ state, connectorName }} />
        {isGone && (
          <FormMessage role="status" tone="neutral">
            {isDeleted
              ? 'This agent was deleted elsewhere. Copy what you still need, then discard the draft.'
              : 'The draft was committed or discarded elsewhere. Update begins a new one with your changes.'}
          </FormMessage>
        )}
        <DraftFields
          {...{ catalogue, form, isSaving }}
          onChange={(change) => editor.change({ ...form, ...change })}
        />
        <DraftDiff {...{ state, connectorName }} />
        {draft.validation_errors && draft.validation_errors.length > 0 && (
          <div role="alert">
            {draft.validation_errors.map(({ field, message }, index) => (
              <FormMessage key={index}>{field ? `${field}: ${message}` : message}</FormMessage>
            ))}
          </div>
        )}
      </fieldset>
      {children}
      <footer>
        <span role="status">
          Draft {draft.validation_status}; version {draft.draft_version}.{' '}
          {isDirty(state) ? 'Unsaved changes.' : 'No unsaved changes.'}
        </span>
        {agent?.archived && (
          <span role="group" aria-label="Agent lifecycle">
            <Button
              waiting={isSaving}
              disabled={(agent.lock_version ?? null) === null && 'This agent was never stored.'}
              onClick={() => void run(() => catalogue.changeState(agentSelector(agent), 'restore'))}
            >
              Restore
            </Button>
          </span>
        )}
        <Button
          waiting={isSaving}
          disabled={draft.draft_version < 1 && !isDirty(state) && 'There is nothing to discard.'}
          onClick={() => (holdsChanges ? setIsAsking(true) : discard())}
        >
          Discard
        </Button>
        <Button type="submit" variant="primary" loading={isSaving} disabled={whyNotUpdated(state)}>
          Update
        </Button>
      </footer>
      {isAsking && (
        <ConfirmDialog
          title="Discard this draft?"
          confirmLabel="Discard"
          danger
          onConfirm={discard}
          onClose={() => setIsAsking(false)}
        >
          {agent && 'The agent stays as it is committed. '}What its draft changes is lost.
        </ConfirmDialog>
      )}
    </form>
  )
}

interface DraftFieldsProps {
  catalogue: AgentCatalogue
  form: DraftForm
  /**
   * The fieldset around the fields disables them already; this is passed on for the model fields,
   * which take a waiting state of their own.
   */
  isSaving: boolean
  /**
   * Receives only the fields that changed; the parent lays them over the form it has rendered.
   */
  onChange(change: Partial<DraftForm>): void
}

function DraftFields({ catalogue, form, isSaving, onChange }: DraftFieldsProps) {
  // Three separate resources, so a list that cannot be read leaves the other two usable.
  const { models, capabilities, connectors } = catalogue.choices
  // Typing a name reports just `{ name }`, and the remaining fields keep their values in the merge
  // above. The component holds no state, so the inputs show what the editor's store returns.
  return (
    <>
      <TextField
        label="Name"
        required
        autoFocus
        value={form.name}
        onChange={({ target }) => onChange({ name: target.value })}
      />
      <TextField
        label="Description"
        value={form.description}
        onChange={({ target }) => onChange({ description: target.value })}
      />
      <TextArea
        label="Instructions"
        required
        value={form.instructions}
        onChange={({ target }) => onChange({ instructions: target.value })}
      />
      <Choices of={models} name="models">
        {(choices) => <ModelFields models={choices} waiting={isSaving} {...{ form, onChange }} />}
      </Choices>
      <Choices of={capabilities} name="capabilities">
        {(groups) => (
          <CapabilityFields
            groups={groups}
            value={form.capabilities}
            onChange={(next) => onChange({ capabilities: next })}
          />
        )}
      </Choices>
      <Choices of={connectors} name="MCP connectors">
        {(choices) => (
          <ConnectorFields
            connectors={choices}
            value={form.mcp_connector_ids}
            onChange={(mcp_connector_ids) => onChange({ mcp_connector_ids })}
          />
        )}
      </Choices>
    </>
  )
}

interface ChoicesProps<Choice> {
  of: Resource<readonly Choice[]>
  name: string
  /**
   * A function rather than elements, because the fields can be built only once the choices are
   * known. It must cope with an empty list, which it gets when the read has failed.
   */
  children(choices: readonly Choice[]): ReactNode
}

/** What depends on a list of the deployment. Without the list it offers what needs none, and says so. */
function Choices<Choice>({ of: resource, name, children }: ChoicesProps<Choice>) {
  // Data and an error can both be present, as when a later read fails; then the choices already
  // read are shown without the failure.
  const { data, error } = useStore(resource.store)
  // Nothing is rendered until the first read has ended, so that an empty list is not mistaken for
  // the answer.
  if (!data && !error) return null
  return (
    <>
      {!data && error && (
        <ReadFailure
          text={`The ${name} could not be read. ${failureMessage(error)}`}
          onRetry={() => void resource.refresh()}
        />
      )}
      {children(data ?? [])}
    </>
  )
}

interface ComparisonProps {
  state: DraftEditorState
  connectorName: NameOf
}

/** Nobody should overwrite what somebody else has written without having seen it. */
function OtherEdits({
  ref,
  state,
  connectorName,
}: ComparisonProps & { ref: RefObject<HTMLElement | null> }) {
  const { base, conflicts, form, notice } = state
  // Without a base there is no foreign version to compare with, and the section stays away.
  const changes = base && form ? draftChanges(base, form, connectorName, conflicts) : []
  // Rendering nothing also leaves the parent's ref empty, so a failed update has nothing to scroll
  // to.
  if (changes.length === 0) return null
  return (
    <section ref={ref} className="draft-diff">
      <FormMessage tone="neutral">{notice}</FormMessage>
      <ChangeList label="What your version replaces" changes={changes} />
    </section>
  )
}

function DraftDiff({ state: { agent, form }, connectorName }: ComparisonProps) {
  // Compares with the form rather than the stored draft, so unsaved typing shows at once. The
  // result is kept while the inputs are the same objects, which is why a change must come as a new
  // form object and not alter the old one.
  const diff = useMemo(
    () => agent && form && draftDiff(agent, form, connectorName),
    [agent, form, connectorName],
  )
  // Covers a missing agent or form as well as a form that equals the agent.
  if (!diff || diff.changes.length === 0) return null
  return (
    <section className="draft-diff" aria-label="Draft diff">
      <h3 className="field-label">Draft diff</h3>
      <p className="field-hint">{counted(diff.count, 'field')} changed from the active agent.</p>
      <ChangeList changes={diff.changes} />
    </section>
  )
}
