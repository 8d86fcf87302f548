/*
 * Checks the rules that keep a form consistent: which capabilities push each other out, what an
 * offer of the deployment removes, and how two sets of edits are joined. The helpers build full
 * values from small changes, so each case spells out only what matters to it.
 */
import { expect, it } from 'vitest'
import {
  type CapabilityName,
  type CapabilitySet,
  DEFAULT_CAPABILITIES,
} from '@renderer/services/loomwell/agents/capabilities'
import { capabilitiesForEdit, type DraftForm, mergeForms, updateCapability } from './draftForm'

const capabilities = (change: Partial<CapabilitySet> = {}): CapabilitySet => ({
  ...DEFAULT_CAPABILITIES,
  ...change,
})

// Both sets in a row are differences from the defaults, so whatever the last one leaves out must
// be back at its default. In the second row, switching loomwell off has to clear history as well,
// which leaves {}.
it.each<
  [Partial<CapabilitySet>, CapabilityName, CapabilitySet[CapabilityName], Partial<CapabilitySet>]
>([
  [{ web_search: true }, 'loomwell', 'read_only', { loomwell: 'read_only' }],
  [{ loomwell: 'read_only', history: true }, 'loomwell', 'off', {}],
  [{}, 'history', true, { history: true, loomwell: 'read_only' }],
  [{ web_search: true }, 'external_image_search', true, { external_image_search: true }],
  [{ external_image_search: true }, 'web_search', true, { web_search: true }],
])('switches with %o: %s to %s', (before, name, value, after) => {
  expect(updateCapability(capabilities(before), name, value)).toEqual(capabilities(after))
})

it('takes away what the deployment does not offer, by whatever name it calls the group', () => {
  const stored = { loomwell: 'read_write', history: true, pdf: true, google: true } as const
  const groups = [
    { id: 'Loomwell', label: 'Knowledge', available: false },
    { id: 'pdf-tools', label: 'PDF', available: false },
    { id: 'telepathy', label: 'Telepathy', available: false },
  ]
  // No group names history, yet it goes, because it cannot stay without loomwell. The group that
  // matches no capability changes nothing, and google stays.
  expect(capabilitiesForEdit(stored, groups)).toEqual(capabilities({ google: true }))
})

const form = (change: Partial<DraftForm> = {}): DraftForm => ({
  name: 'Researcher',
  description: '',
  instructions: 'Read.\nAnswer.',
  model_policy: { mode: 'inherit_default' },
  thinking_policy: { mode: 'inherit' },
  capabilities: capabilities(),
  mcp_connector_ids: [],
  ...change,
})

it('joins what a person and the Builder have changed, and names what they disagree on', () => {
  // The order is base, the person's form, newer draft. Each side touches a different line of the
  // instructions, so both edits survive, while the description was changed by both and keeps
  // 'Mine'.
  const merged = mergeForms(
    form(),
    form({ name: 'Reader', instructions: 'Read twice.\nAnswer.', description: 'Mine' }),
    form({
      instructions: 'Read.\nAnswer.\nName the source.',
      description: 'Theirs',
      capabilities: capabilities({ pdf: true }),
    }),
  )
  expect(merged).toEqual({
    form: form({
      name: 'Reader',
      description: 'Mine',
      instructions: 'Read twice.\nAnswer.\nName the source.',
      capabilities: capabilities({ pdf: true }),
    }),
    conflicts: ['description'],
  })
})

it('never joins capabilities that exclude each other', () => {
  // Each set is valid alone. Joined member by member they would hold web_search beside loomwell
  // access, so the person's whole set is kept.
  const mine = form({ capabilities: capabilities({ web_search: true }) })
  const theirs = form({ capabilities: capabilities({ loomwell: 'read_only' }) })
  expect(mergeForms(form(), mine, theirs)).toEqual({ form: mine, conflicts: ['capabilities'] })
})
