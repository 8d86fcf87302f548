/*
 * Edits what an agent step is told to do and what it may use. The form has three shapes: with a
 * profile the capabilities come from there and only the Spaces are chosen, with a policy the tools
 * are set here, and with neither a button offers to start from everything off. Each edit hands a
 * new node to onChange and nothing is kept in the form.
 */
import { emptyCapabilities } from '@renderer/features/workflowGraph'
import { Button } from '@renderer/kit/controls/Button'
import { TextArea } from '@renderer/kit/controls/TextField'
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'
import { FormSelect } from './FormSelect'
import { SpacePicker } from './spaces/SpacePicker'
import { stepSpacesOf, withStepSpaces } from './spaces/stepSpaces'
import { withPolicy } from './tools/capabilityPolicy'
import { ToolControls } from './tools/ToolControls'
import type { StepChoices } from './useStepChoices'

interface AgentFormProps {
  node: AgentNode
  choices: StepChoices
  /**
   * Only the Spaces picker is told of this directly. The other controls rely on the disabled
   * fieldset that StepForm puts around them.
   */
  readOnly: boolean
  /** Its Spaces are what keeps the draft from being saved. */
  lacksSpaces: boolean
  onChange(node: AgentNode): void
}

/** What an agent does at a step, and what it may use. */
export function AgentForm({ node, choices, readOnly, lacksSpaces, onChange }: AgentFormProps) {
  const { agent } = node
  const policy = agent.capabilities
  // Built once and placed in whichever branch applies, below the profile note or inside the tool
  // controls. A step with neither profile nor policy does not show it.
  const spaces = (
    <div
      role="group"
      aria-label="Allowed Spaces"
      className={lacksSpaces ? 'space-field is-missing' : 'space-field'}
    >
      <SpacePicker
        spaces={choices.spaces}
        value={stepSpacesOf(node)}
        error={choices.error}
        disabled={readOnly}
        onChange={(next) => onChange(withStepSpaces(node, next))}
      />
    </div>
  )
  return (
    <>
      <FormSelect
        label="Sub-agent Profile (optional)"
        options={profileOptions(choices.profiles, agent.profile)}
        value={agent.profile ?? ''}
        onChange={(profile) => onChange(withProfile(node, profile))}
      />
      <TextArea
        label="Instructions"
        className="auto-textarea"
        rows={3}
        maxLength={16_000}
        placeholder="Describe the work this Agent Node should do."
        value={agent.instructions ?? ''}
        onChange={({ target }) =>
          onChange({ ...node, agent: { ...agent, instructions: target.value } })
        }
      />
      {agent.profile ? (
        <>
          <p className="workflow-form-note">
            Capabilities come from this Sub-agent Profile and cannot be overridden here. Select
            allowed Spaces when its current policy enables Loomwell.
          </p>
          <div className="field">
            <span className="field-label">Allowed Spaces</span>
            {spaces}
          </div>
        </>
      ) : policy ? (
        <ToolControls
          node={node}
          policy={policy}
          offer={choices.tools}
          error={choices.toolError}
          onChange={onChange}
          onRetry={choices.retryTools}
        >
          {spaces}
        </ToolControls>
      ) : (
        <div className="form-choice">
          <p className="workflow-form-note">
            Generic Agent Nodes need an explicit capability policy. Choose the safe all-off policy
            or add a Profile.
          </p>
          <Button onClick={() => onChange(withPolicy(node, emptyCapabilities()))}>
            Set all capabilities off
          </Button>
        </div>
      )}
    </>
  )
}

/**
 * Lists the generic agent first, then a chosen profile that is not on offer, then the usable ones.
 * Keeping the lost one means the select still has an option for the value in the node.
 */
function profileOptions(profiles: readonly AgentCatalogItem[] | null, chosen?: string | null) {
  const offered = (profiles ?? [])
    .filter(({ enabled, launchable }) => enabled && launchable)
    .flatMap(({ definition_id, key, name }) => {
      // The key is preferred and the definition id stands in for it. An entry with neither is
      // dropped, as it could not be told from the generic agent.
      const value = key || definition_id
      return value ? [{ value, label: name || value }] : []
    })
  // While the catalogue is null nobody knows whether the profile is gone, so "research" is shown
  // plainly; "(unavailable)" is added only once a list is there without it.
  const isLost = chosen && !offered.some(({ value }) => value === chosen)
  const lost = isLost
    ? [{ value: chosen, label: profiles ? `${chosen} (unavailable)` : chosen }]
    : []
  return [{ value: '', label: 'Generic Agent' }, ...lost, ...offered]
}

/** An agent of the catalogue brings its own capabilities, any other needs some here. */
function withProfile(node: AgentNode, profile: string): AgentNode {
  // Both fields are taken out, so that a node ends up with one of them and not both. Going from a
  // policy to a profile drops the policy, and going back to the generic agent then starts with all
  // capabilities off.
  const { capabilities, profile: _before, ...agent } = node.agent
  return {
    ...node,
    agent: profile
      ? { ...agent, profile }
      : { ...agent, capabilities: capabilities ?? emptyCapabilities() },
  }
}
