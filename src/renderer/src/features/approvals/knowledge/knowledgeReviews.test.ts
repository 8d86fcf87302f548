/*
 * Exercises the plans of both kinds of agent, from a whole proposal down to a single effect. Cases
 * that hold for both run once per owner through a shared table; rules that differ are tested
 * apart, such as repeated effects for the sub-agent and relocation for the chat's agent. Most
 * refusals start from an accepted sample and alter one detail, so the sample has to stay
 * acceptable for a refusal to mean anything. Parsing and verify() are tested separately, because a
 * plan can fit its proposal and still fail its digests.
 */
import type { JsonRecord } from '@shared/json/records'
import { describe, expect, it } from 'vitest'
import {
  childProposal,
  editEffect,
  id,
  mainProposal,
  type Plan,
  setting,
  someDigest,
} from '../testing/proposals'
import { parseChildKnowledgeReview } from './childKnowledgeReview'
import { isKnowledgeEffect } from './knowledgeEffects'
import { isMainEffect } from './mainEffects'
import { parseMainKnowledgeReview } from './mainKnowledgeReview'

/**
 * Pairs the maker of a proposal with the parser meant for it, so one test body can serve both
 * agents.
 */
const OWNERS = {
  child: { make: childProposal, parse: parseChildKnowledgeReview },
  main: { make: mainProposal, parse: parseMainKnowledgeReview },
}
type Owner = keyof typeof OWNERS

/**
 * Without a plan the maker falls back to its own default sample.
 */
const parse = (owner: Owner, plan?: Plan) => OWNERS[owner].parse(OWNERS[owner].make(plan))

/**
 * Has the full form of the shared check, including both counts at 0, so that the refusals below
 * come from the plan around it and not from the effect.
 */
const noEffect = {
  action: 'classification_no_effect',
  node_id: id(50),
  destination_path: 'a',
  classification: 'public',
  target_count: 0,
  selected_count: 0,
  manifest_hash: `sha256:${someDigest('manifest')}`,
  bulk_sha256: `sha256:${someDigest('bulk')}`,
}
const folder = (path: string) => ({ action: 'mkdir', destination_path: path })

describe.each<Owner>(['child', 'main'])('the plan of the %s agent', (owner) => {
  it('is proved to be what the deployment will do', async () => {
    const binding = await parse(owner)?.verify()
    expect(binding).toMatchObject({ version: 1, operation_id: someDigest('operation') })
    // The full list of names is compared because toMatchObject above would let a surplus member
    // through.
    expect(Object.keys(binding ?? {}).sort()).toEqual([
      'descriptor_sha256',
      'envelope_sha256',
      'exact_hash',
      'operation_id',
      'version',
    ])
  })

  it.each([
    ['preview.path', 'engineering/Other.md'],
    ['review.0.after', 'Prices for everybody\n'],
    ['intent.plan_sha256', someDigest('another')],
  ])('is not proved when %s was changed', async (path, value) => {
    // The proposal is built first and its envelope is changed in place afterwards, so the digests
    // made with it no longer match the content.
    const proposal = OWNERS[owner].make()
    const preview = proposal.preview_json as Record<string, JsonRecord>
    setting(path, value)(preview[`native_${owner}_knowledge`] ?? {})
    // A plan refused in parsing gives undefined and an unproved one gives null; the fallback lets
    // either count as not proved.
    expect((await OWNERS[owner].parse(proposal)?.verify()) ?? null).toBeNull()
  })

  // These faults must show without any call of verify(). Some break the form, such as version 2 or
  // an extra member; others are well formed but disagree with the rest, such as an effect_count of
  // 2 beside a single effect.
  it.each<[string, unknown]>([
    ['version', 2],
    ['extra', 1],
    ['preview._hidden', 1],
    ['preview.size', 0.5],
    ['review.0.action', 'format_disk'],
    ['review.0.note_more', ''],
    ['binding.effect_count', 2],
    ['binding.phase_count', 0],
    ['identity.policy_generation', 4],
    ['identity.expires_at', '2099-01-01T00:00:00.123457Z'],
    ['intent.operation', 'deletePath'],
    ['intent.action_hash', someDigest('another')],
  ])('is refused when %s is %j', (path, value) => {
    // The untouched sample has to parse, or the null below would prove nothing about the change.
    expect(parse(owner)).not.toBeNull()
    expect(parse(owner, { change: setting(path, value) })).toBeNull()
  })
})

it('lets a sub-agent say each effect once, and nothing beside "no effect"', () => {
  // The same effect as folder('a') with its members in the other order, which shows that repeats
  // are found by content and not by the order of writing.
  const same = { destination_path: 'a', action: 'mkdir' }
  // An empty plan is valid and differs from a refused one: it gives an empty list, not null.
  expect(parse('child', { effects: [] })?.effects).toEqual([])
  expect(parse('child', { effects: [folder('a'), folder('b')] })).not.toBeNull()
  expect(parse('child', { effects: [folder('a'), same] })).toBeNull()
  expect(parse('child', { effects: [noEffect], tool: 'classifyFolder' })).not.toBeNull()
  // The same effect is refused here merely because the default tool is not classifyFolder.
  expect(parse('child', { effects: [noEffect] })).toBeNull()
  expect(parse('child', { effects: [noEffect, folder('a')], tool: 'classifyFolder' })).toBeNull()
})

// A wrong review_sha256 is refused here while parsing. The parser for a sub-agent compares no
// digests and leaves that to verify().
it.each<[string, unknown]>([
  ['descriptor.approval_mode', 'always'],
  ['descriptor.authorization', { kind: 'proposal', id: id(99) }],
  ['descriptor.source_sha256', 'F'.repeat(64)],
  ['phases.0.dependencies', [0]],
  ['phases.0.kind', 'shell'],
  ['binding.review_sha256', someDigest('another')],
])('refuses a plan of the chat’s agent whose %s is %j', (path, value) => {
  expect(parse('main', { change: setting(path, value) })).toBeNull()
})

// The time without a zone is accepted as the same moment in UTC, while one millisecond more is
// refused. The sub-agent's parser differs: it compares the two texts of the expiry as they are
// written.
it('compares the moment of expiry, not how it is written', () => {
  const proposal = mainProposal({ expires: '2099-01-01T00:00:00.123Z' })
  const withExpiry = (expires_at: string) => parseMainKnowledgeReview({ ...proposal, expires_at })
  expect(withExpiry('2099-01-01T00:00:00.123')).not.toBeNull()
  expect(withExpiry('2099-01-01T00:00:00.124')).toBeNull()
})

/**
 * Sits exactly on the size limit and has its scheme in capitals, so this one accepted case covers
 * both edges.
 */
const download = {
  action: 'materialize_download',
  asset_id: id(1),
  source_url: 'HTTPS://pictures.example/a.png',
  redirects: [],
  sha256: someDigest('image'),
  size_bytes: 52_428_800,
  content_type: 'image/png',
  destination_path: 'a.png',
}
const result = (node: number, path: string, before: string | null, after: string | null) => ({
  node_id: id(node),
  source_path: path,
  before,
  after,
})
/**
 * Consistent by itself: two nodes, two results with different ids, and no requested
 * classification, so each part keeps what it had, be it null or 'public'.
 */
const move = {
  action: 'structural_move',
  source_path: 'a',
  destination_path: 'b',
  source_node_id: id(1),
  node_count: 2,
  outcome: 'planned',
  requested_classification: null as string | null,
  classification_manifest_hash: null,
  classification_effects: [result(1, 'a', null, null), result(2, 'a/x', 'public', 'public')],
}

// Pairs of neighbours show where a rule turns. A node_count of 3 fails against two results, and
// asking for 'internal' fails because the root still ends with null. An edit must leave the
// requested classification null, and a new document must not.
it.each<[string, JsonRecord, boolean]>([
  ['an image of 50 MiB', download, true],
  ['a larger image', { ...download, size_bytes: 52_428_801 }, false],
  ['an image that is a program', { ...download, content_type: 'image/svg+xml' }, false],
  ['a download from this computer', { ...download, source_url: 'file:///etc/passwd' }, false],
  ['six redirects', { ...download, redirects: Array(6).fill('https://a.example') }, false],
  ['a move with everything in the folder', move, true],
  ['a move with a part left out', { ...move, node_count: 3 }, false],
  [
    'a move with one part twice',
    { ...move, classification_effects: [result(1, 'a', null, null), result(1, 'a/x', null, null)] },
    false,
  ],
  ['a move that reclassifies unasked', { ...move, requested_classification: 'internal' }, false],
  ['an edit', editEffect, true],
  ['an edit that reclassifies', { ...editEffect, requested_classification: 'public' }, false],
  [
    'a new document without a classification',
    { ...editEffect, operation: 'createDocument' },
    false,
  ],
])('judges %s', (_, effect, isSound) => {
  expect(isKnowledgeEffect(effect)).toBe(isSound)
})

describe('what only the agent of a chat may do', () => {
  // The shared check refuses this effect, since 'a/x' ends as 'confidential' although 'internal'
  // was requested. Only the wider form for copyPath lets a part end differently.
  const copy = {
    ...move,
    action: 'structural_copy',
    requested_classification: 'internal',
    classification_effects: [
      result(1, 'a', null, 'internal'),
      result(2, 'a/x', 'public', 'confidential'),
    ],
  }
  // By default a selected node that moves with the folder; the cases override just what makes them
  // different.
  const disclosed = (node: number, path: string, members: JsonRecord) => ({
    node_id: id(node),
    path,
    before: 'public',
    requested: 'internal',
    result: 'internal',
    source_node_id: null,
    source_path: null,
    structurally_moved: true,
    provenance: 'selected',
    ...members,
  })
  const follower = { provenance: 'propagated', source_node_id: id(2), source_path: 'a/x' }
  // Node 3 lies outside folder 'a' and takes its new classification from node 2, so it is a change
  // that the move causes elsewhere.
  const elsewhere = disclosed(3, 'c/y', { ...follower, structurally_moved: false })
  // The default count of 3 is two results inside the folder plus one change elsewhere. The root
  // keeps null and needs no disclosure, but 'a/x' goes from 'public' to 'internal' and must be
  // among the changes.
  const relocate = (changes: JsonRecord[], effectCount = 3) => ({
    ...move,
    requested_classification: 'internal',
    classification_effects: [result(1, 'a', null, null), result(2, 'a/x', 'public', 'internal')],
    relocation_review: {
      relocation_authority_version: 1,
      relocation_sha256: `sha256:${someDigest('relocation')}`,
      structurally_moved_count: 2,
      effect_count: effectCount,
      classification_effects: changes,
    },
  })
  const selected = disclosed(2, 'a/x', {})
  // Live sync was on before the edit, so two events are due. The ending in capitals shows that its
  // case does not matter.
  const page = {
    ...editEffect,
    destination_path: 'a/page.HTML',
    html_effects: {
      metadata_before: { live_sync_present: true, live_sync: ['x'] },
      metadata_patch: {},
      knowledge_events: [
        {
          event_type: 'knowledge.file_changed',
          action: 'edited',
          source: 'loomwell_tool',
          path: 'a/page.HTML',
          tool: 'editDocument',
        },
        {
          event_type: 'knowledge.file_changed',
          action: 'changed',
          source: 'agent',
          path: 'a/page.HTML',
        },
      ],
    },
  }
  // The note may be null but has to be present; the last case below leaves it out and is refused.
  const asked = { ...editEffect, requested_path: 'a/b.md', note: null }

  // The third column is the tool that was called, because the same effect can be right for one
  // tool and wrong for another. The move that hides a change keeps a matching count of 3, so its
  // refusal comes from the missing entry for node 2.
  it.each<[string, JsonRecord, string, boolean]>([
    ['a copy with a result for each part', copy, 'copyPath', true],
    ['the same as a move', copy, 'movePath', false],
    [
      'a copy whose root is not among the results',
      { ...copy, source_node_id: id(9) },
      'copyPath',
      false,
    ],
    ['a move that others follow', relocate([selected, elsewhere]), 'movePath', true],
    ['a move that hides a change', relocate([elsewhere], 3), 'movePath', false],
    [
      'a change elsewhere that follows nothing',
      relocate([selected, { ...elsewhere, source_node_id: id(8) }]),
      'movePath',
      false,
    ],
    [
      'a change elsewhere that was selected',
      relocate([selected, disclosed(3, 'c/y', { structurally_moved: false })]),
      'movePath',
      false,
    ],
    ['a live page that is announced twice', page, 'editDocument', true],
    ['web effects on a text', { ...page, destination_path: 'a/page.md' }, 'editDocument', false],
    ['a live page that is announced once', onceAnnounced(page), 'editDocument', false],
    ['a write that names the wish', asked, 'editDocument', true],
    ['a wish without its note', { ...editEffect, requested_path: 'a/b.md' }, 'editDocument', false],
  ])('judges %s', (_, effect, operation, isSound) => {
    expect(isMainEffect(operation)(effect)).toBe(isSound)
  })
})

/**
 * A function declaration is hoisted, so the table above can already call it. It copies the page
 * instead of shortening its list, which keeps both events in the shared sample.
 */
function onceAnnounced<Page extends { html_effects: { knowledge_events: unknown[] } }>(page: Page) {
  const { html_effects } = page
  const knowledge_events = html_effects.knowledge_events.slice(0, 1)
  return { ...page, html_effects: { ...html_effects, knowledge_events } }
}
