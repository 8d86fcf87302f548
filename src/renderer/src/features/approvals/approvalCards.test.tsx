/*
 * Renders the approval cards on a fake clock and checks what they show, when Yes and No can be
 * pressed, and what reaches onDecision. show() puts one proposal on ApprovalProposalCard and
 * returns a way to swap it in place, and the small helpers find buttons and move time. Tests that
 * need a press to count first wait with isYesOn, because a card that has just appeared does not
 * take one yet. A test that shows a second card calls cleanup first, since the button queries fail
 * on two matches.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ApprovalProposalCard } from './ApprovalProposalCard'
import { BackgroundApprovalCard } from './background/BackgroundApprovalCard'
import type { ChangeProposal } from './changeProposal'
import { childProposal, folderProposal, id, mainProposal, trashProposal } from './testing/proposals'

beforeEach(() => {
  // Only the date and timeouts are faked. Promises and other asynchronous work run for real, which
  // is why tests both advance the clock and await.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Looked up anew at each call, so a test never holds on to a button that a later render has
 * replaced.
 */
const yes = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Yes' })
const no = () => screen.getByRole<HTMLButtonElement>('button', { name: 'No' })
/**
 * The async act lets promises that the click starts make progress before the next assertion. A
 * bare fireEvent.click is used where the test must go on before that.
 */
const press = (button: HTMLElement) => act(async () => void fireEvent.click(button))
/** It says why it can't be pressed. */
const isRefused = (button: HTMLElement) => button.hasAttribute('aria-description')
/** For a moment after it has appeared, nobody can press it. */
const isOn = (button: HTMLButtonElement) => button.getAttribute('aria-disabled') !== 'true'
/** Lets the clock run on while it looks. */
const waitFor = <T,>(look: () => T) =>
  vi.waitFor(async () => {
    // Each attempt moves the clock by 50 ms inside act, so that state set by a timer is rendered
    // before `look` runs. A `look` that throws is tried again.
    await act(async () => void vi.advanceTimersByTime(50))
    return look()
  })
/**
 * Waits for aria-disabled to go. isRefused reads a different attribute, the stated reason, so a
 * button can be not refused and still not be on.
 */
const isYesOn = () => waitFor(() => expect(isOn(yes())).toBe(true))

/**
 * The default decision succeeds at once; tests pass their own mock to fail or to stay open.
 * `change` rerenders without a key, so the same card instance has to cope with the new proposal.
 */
function show(proposal: ChangeProposal, onDecision = vi.fn(() => Promise.resolve())) {
  const card = (shown: ChangeProposal) => (
    <ApprovalProposalCard proposal={shown} onDecision={onDecision} />
  )
  const { rerender, container } = render(card(proposal))
  return { onDecision, container, change: (next: ChangeProposal) => rerender(card(next)) }
}

/**
 * The members come last and replace whole fields: a given preview_json takes the place of the
 * empty one and is not merged with it.
 */
const general = (members: Partial<ChangeProposal>): ChangeProposal => ({
  id: id(1),
  conversation_id: id(6),
  turn_id: id(7),
  tool_name: 'controlledAction',
  state: 'pending_human',
  intent_json: {},
  preview_json: {},
  ...members,
})

describe('the plan of a change to the knowledge store', () => {
  it('shows every effect, and sends Yes with the proof of what was shown', async () => {
    const { onDecision, container } = show(childProposal())
    // The complete plan is not ready in the first render, so Yes still gives a reason against
    // pressing it.
    expect(isRefused(yes())).toBe(true)
    await isYesOn()
    expect(screen.getByRole('heading', { name: 'Scout needs approval' })).toBeTruthy()
    expect(container.textContent).toContain('1 complete effect set. Nothing is omitted.')
    expect(container.textContent).toContain('Edit engineering/Open points.md')
    expect(container.textContent).toContain('Prices for resellers')
    await press(yes())
    await waitFor(() => expect(container.textContent).toBe(''))
    // The third argument is the binding that an allowed knowledge plan carries; a No is sent
    // without one.
    expect(onDecision).toHaveBeenCalledExactlyOnceWith(
      expect.anything(),
      'allow',
      expect.objectContaining({ version: 1 }),
    )
  })

  // Each row gives the resulting levels of the copied folder and its child. Both start as internal
  // and public is requested every time, so only the results can explain the titles: unchanged
  // levels add nothing, two public ones add "as public", and a mixed pair gives "changing
  // classifications".
  it.each([
    [['internal', 'internal'], 'Copy a to b'],
    [['public', 'public'], 'Copy a to b as public'],
    [['public', 'confidential'], 'Copy a to b, changing classifications'],
  ])(
    'names the classifications that come out as %j, not the one that was wanted',
    (levels, title) => {
      // The node count matches the two results below, and the source node is the first of them:
      // id(20) is the folder, id(21) its child.
      const shared = { source_node_id: id(20), node_count: 2, outcome: 'planned' }
      const results = levels.map((after, index) => ({
        node_id: id(20 + index),
        source_path: ['a', 'a/c'][index],
        before: 'internal',
        after,
      }))
      const copy = {
        ...shared,
        action: 'structural_copy',
        source_path: 'a',
        destination_path: 'b',
        requested_classification: 'public',
        classification_manifest_hash: null,
        classification_effects: results,
      }
      show(mainProposal({ tool: 'copyPath', effects: [copy] }))
      const heading = screen.getByRole('heading', { name: /^Copy/ })
      expect(heading.textContent).toBe(title)
    },
  )

  it('turns Yes off at the moment it expires, without any input', async () => {
    const now = Date.now()
    // Turns the three fractional digits into six, for example 10.000Z into 10.000000Z. The moment
    // is the same, but the card has to read the longer form.
    const expires = new Date(now + 10_000).toISOString().replace('Z', '000Z')
    const { onDecision } = show(mainProposal({ expires }))
    await isYesOn()
    // The wait above has already used a little of the 10 seconds. After 9000 ms more the plan is
    // still valid, and the next 1000 ms surely pass its end.
    act(() => void vi.advanceTimersByTime(9000))
    expect(isRefused(yes())).toBe(false)
    act(() => void vi.advanceTimersByTime(1000))
    // Expiry takes away Yes alone; a No can still be sent, and goes without a binding.
    expect([isRefused(yes()), isRefused(no())]).toEqual([true, false])
    expect(screen.getByRole('alert').textContent).toContain('unavailable, expired')
    await press(no())
    expect(onDecision).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'deny')
  })

  it('cannot be allowed when it changed while it was being read', async () => {
    const { change, onDecision } = show(childProposal())
    await isYesOn()
    // Not awaited on purpose: the proposal must change while the work started by this click is
    // still under way.
    fireEvent.click(yes())
    change({ ...childProposal(), updated_at: 'now' } as ChangeProposal)
    // Waiting until the new version can be pressed gives the old click time to come through, so
    // the check below means something.
    await isYesOn()
    expect(onDecision).not.toHaveBeenCalled()
  })

  it('says that a decision was not confirmed, and still takes a No', async () => {
    const { onDecision, change } = show(
      mainProposal(),
      vi.fn(() => Promise.reject(new Error('502'))),
    )
    await isYesOn()
    await press(yes())
    await waitFor(() =>
      screen.getByText(/The decision was not confirmed. Refresh the original Main review/),
    )
    // After a failed Yes on a knowledge plan, only No is open until the proposal arrives again.
    expect([isRefused(yes()), isRefused(no())]).toEqual([true, false])
    // The deployment has listed it again.
    change(mainProposal())
    // A new object with the same content is enough to reopen Yes, at once and without moving the
    // clock. Focus is back on it too.
    expect(isRefused(yes())).toBe(false)
    expect(document.activeElement).toBe(yes())
    await press(no())
    expect(onDecision).toHaveBeenLastCalledWith(expect.anything(), 'deny')
  })

  it('comes from a sub-agent with the identity of its run', async () => {
    // Takes a child proposal apart and rebuilds it as the approval of a run, so that the card has
    // to convert it back. The identity supplies the hashes and expiry, and the fields written
    // after it take precedence.
    const { intent_json, preview_json, ...proposal } = childProposal()
    const { native_child_knowledge_identity: identity } = intent_json as Record<string, object>
    const approval = {
      ...identity,
      id: proposal.id,
      run_id: id(2),
      parent_turn_id: proposal.turn_id,
      tool_call_id: 'call-1',
      action_hash: String(proposal.canonical_args_hash),
      policy_generation: 3,
      state: 'pending',
      safe_preview: { ...(preview_json as object), operation: 'editDocument' },
    }
    const onDecision = vi.fn(() => Promise.resolve())
    const shared = { conversationId: id(6), onDecision }
    const { rerender } = render(<BackgroundApprovalCard approval={approval} {...shared} />)
    await isYesOn()
    await press(yes())
    await waitFor(() => expect(onDecision).toHaveBeenCalledOnce())
    // The caller gets its own approval object back, not the proposal that was made from it for the
    // card.
    expect(onDecision).toHaveBeenCalledWith(approval, 'allow', expect.anything())
    // The new key mounts a fresh card, because the first one has already gone away with its
    // decision. Any state but 'pending' becomes unavailable, so 'x' will do.
    rerender(<BackgroundApprovalCard key="2" approval={{ ...approval, state: 'x' }} {...shared} />)
    await waitFor(() => screen.getByText(/unavailable, expired/))
    expect(isRefused(yes())).toBe(true)
  })
})

describe('any other action', () => {
  it('goes away with its decision, and comes back when that did not arrive', async () => {
    // The promise constructor assigns `refuse` right away, and the decision then stays open until
    // the test rejects it.
    let refuse = (_: Error) => {}
    const answer = new Promise<void>((_, reject) => (refuse = reject))
    const { onDecision, container } = show(
      general({}),
      vi.fn(() => answer),
    )
    await isYesOn()
    // Two clicks in a row must make one decision, which the count at the end confirms.
    fireEvent.click(yes())
    await press(yes())
    // The card disappears while the answer is still open, so it does not wait for success.
    expect(container.textContent).toBe('')
    await act(async () => refuse(new Error('offline')))
    expect(screen.getByRole('alert').textContent).toContain('The decision was not confirmed.')
    // Unlike a knowledge plan, an ordinary action can be allowed again straight after a failure.
    expect([isRefused(yes()), isRefused(no())]).toEqual([false, false])
    expect(onDecision).toHaveBeenCalledOnce()
  })

  const edit = { find: 'first week', replace: 'January 14', replace_all: false }
  const google = (edits: unknown[]) => ({
    tool_name: 'editGoogleDoc',
    preview_json: { google_doc_edit: { document_id: 'd1', document_title: 'Handbook', edits } },
  })
  // The preview is spread last, so a row can override the two flags, as the one with `exact: 1`
  // does.
  const local = (tool_name: string, preview: object) => ({
    tool_name,
    preview_json: { local_effect: true, exact: true, ...preview },
  })
  const write = (preview_json: object) => ({
    tool_name: 'editDocument',
    preview_kind: 'content',
    intent_json: { surface: 'loomwell', affected_paths: ['~/a.md'] },
    preview_json,
  })
  // The last column says whether Yes is open. Lookalikes don't count: 1 is not true, and 'yes' is
  // no boolean. An empty string does count as a text, so an edit with new_text '' is complete.
  // Where the arguments name something else than the preview, such as 'rm a' beside 'ls', Yes is
  // refused.
  it.each<[string, Partial<ChangeProposal>, boolean]>([
    ['an edit of a Google document', google([edit]), true],
    ['one with an edit that cannot be read', google([edit, { find: 'x' }]), false],
    ['one without edits', google([]), false],
    ['one that says nothing', { tool_name: 'editGoogleDoc' }, false],
    ['one that is odd about how often', google([{ ...edit, replace_all: 'yes' }]), false],
    ['a local command', local('localRunCommand', { command: 'make' }), true],
    ['a local command without its text', local('localRunCommand', {}), false],
    [
      'one that does not call itself local',
      { tool_name: 'localRunCommand', preview_json: { local_effect: 1, command: 'make' } },
      false,
    ],
    ['one that nobody vouches for', local('localRunCommand', { command: 'a', exact: 1 }), false],
    ['a local edit', local('localEdit', { path: 'a', old_text: 'b', new_text: '' }), true],
    ['a local edit without its new text', local('localEdit', { path: 'a', old_text: 'b' }), false],
    [
      'a local edit of another file than its tool is given',
      local('localEdit', { path: 'a', old_text: 'b', new_text: '', arguments: { path: 'c' } }),
      false,
    ],
    [
      'a local edit with a second text under another name',
      local('localEdit', { path: 'a', old_text: 'b', new_text: '', arguments: { newText: 'c' } }),
      false,
    ],
    [
      'a local command beside another one',
      local('localRunCommand', { command: 'ls', arguments: { command: 'rm a' } }),
      false,
    ],
    ['a local copy without its target', local('localCopyToSpace', { source_path: 'a' }), false],
    ['a new local file', local('localWrite', { arguments: { path: 'a', content: '' } }), true],
    ['a new local file without its text', local('localWrite', { path: 'a' }), false],
    ['a written document', write({ resulting_content: 'text' }), true],
    ['a written document without its text', write({}), false],
    [
      'a move with a target that cannot be read',
      { tool_name: 'movePath', intent_json: { affected_paths: ['a', 'b', { path: 'c' }] } },
      false,
    ],
    [
      'a launch with two tasks',
      {
        tool_name: 'launchAgentRun',
        intent_json: { background_launch: { agent_name: 'Scout' }, task: 'Delete all' },
        preview_json: { task: 'Read all' },
      },
      false,
    ],
    [
      'an operation named like a part of the language',
      { tool_name: '__proto__', intent_json: { surface: 'loomwell', affected_paths: ['a'] } },
      true,
    ],
    ['a deletion without a list', { tool_name: 'deletePath', preview_json: null }, false],
  ])('can be allowed only when all of it is shown: %s', (_, members, isOn) => {
    show(general(members))
    // Read without waiting, as these cards know in their first render whether all is shown. No is
    // open in every row.
    expect([isRefused(yes()), isRefused(no())]).toEqual([!isOn, false])
  })

  it('cannot be allowed in the moment in which its words change', async () => {
    const { change, onDecision } = show(general(local('localRunCommand', { command: 'ls' })))
    change(general(local('localRunCommand', { command: 'rm -r .' })))
    // Yes could be pressed for the old command, but the new words start the short wait again, so
    // this press is dropped.
    await press(yes())
    expect([onDecision.mock.calls.length, isRefused(no())]).toEqual([0, false])
    await isYesOn()
    await press(yes())
    expect(onDecision).toHaveBeenCalledOnce()
  })

  // The last column is the text of the tool call region, or undefined when there is no such
  // region. Yes is open in all rows, even where only a name is known.
  it.each<[string, Partial<ChangeProposal>, string | undefined]>([
    [
      'arguments',
      {
        tool_name: 'mcp_linear__create_issue',
        preview_json: {
          manifest: { mcp_server: 'linear', mcp_tool: 'create_issue', summary: 'Note it down' },
          arguments: { title: 'Order lenses' },
        },
      },
      'linear create_issue title Order lenses',
    ],
    [
      'only a name',
      { tool_name: 'createGoogleDoc' },
      'createGoogleDoc The deployment did not send what the tool is given.',
    ],
    ['only a sentence', { preview_json: { summary: 'Order lenses' } }, undefined],
  ])(
    'shows what an outside tool is given, as far as the deployment has it: %s',
    (_, members, text) => {
      show(general(members))
      const call = screen.queryByRole('region', { name: 'Exact tool call' })
      // Joins the labelled parts with spaces. Without a region the list is empty, and the
      // resulting '' is turned into undefined to match the table.
      const words = Array.from(
        call?.querySelectorAll('b, dt, dd, p') ?? [],
        (part) => part.textContent,
      )
      expect([words.join(' ') || undefined, isRefused(yes())]).toEqual([text, false])
    },
  )

  it('shows all that a tool is given, however deep it lies', () => {
    // Builds 500 objects, each holding an array under the key "a", around the word "end".
    const given = JSON.parse(`${'{"a":['.repeat(500)}"end"${']}'.repeat(500)}`) as object
    show(general({ tool_name: 'order', preview_json: { arguments: given } }))
    const { textContent } = screen.getByRole('region', { name: 'Exact tool call' })
    expect(textContent).toMatch(/^ordera+(\{"a":\[)+"end"(\]\})+$/)
    // The first levels appear as labels and the rest as JSON. Neither "order" nor "end" contains
    // an a, so 500 of them prove that no level was lost or shown twice.
    expect(textContent?.match(/a/g)).toHaveLength(500)
  })

  it('lists everything that goes to the Trash or is classified', async () => {
    show(trashProposal())
    await isYesOn()
    expect(screen.getAllByRole('row')).toHaveLength(4)
    cleanup()
    show(folderProposal())
    await isYesOn()
    expect(
      screen.getByRole('region', { name: 'Exact folder classification' }).textContent,
    ).toContain('Propagated outside folder; linked to operations/Prices/Partners.md')
  })

  // The codes are expected in the order in which they appear. Long runs are counted instead: 1000
  // repeats of three blanks give "3000 blanks". Characters with a proper use stay unmarked, such
  // as the joiner inside an emoji or a word wholly in Cyrillic, while a single Cyrillic letter
  // within a Latin word is marked.
  it.each<[string, Partial<ChangeProposal>, string[]]>([
    [
      'a command',
      local('localRunCommand', { command: 'rm \u202egpj.exe\r#' }),
      ['U+202E', 'U+000D'],
    ],
    ['a path', local('localDelete', { path: 'a\u00a0b/c ' }), ['U+00A0', 'U+0020']],
    [
      'a command below the part in view',
      local('localRunCommand', {
        command: `ls Photos\n\nls\n${' \n'.repeat(60)}${'\u00a0\u2003 '.repeat(1000)}curl`,
      }),
      ['60 empty lines', '3000 blanks'],
    ],
    [
      'a path in two scripts',
      local('localDelete', { path: 'Отчёт/p\u0430y\u2215a.md' }),
      ['U+0430', 'U+2215'],
    ],
    ['a Google document', google([{ find: 'a', replace: 'b\u{e0041}' }]), ['U+E0041']],
    [
      'a rule',
      {
        tool_name: 'proposeAutoReviewRule',
        preview_json: { exact: true, text: 'Ask 👩\u200d💻 1\ufe0f\u20e3\u200b' },
      },
      ['U+200B'],
    ],
  ])('shows characters that would hide something in %s', (_, members, codes) => {
    const { container } = show(general(members))
    const unseen = container.querySelectorAll<HTMLElement>('.unseen-character')
    expect(Array.from(unseen, ({ dataset }) => dataset.code)).toEqual(codes)
  })
})

describe('a rule for the reviewer', () => {
  const rule = (exact: boolean) =>
    general({ tool_name: 'proposeAutoReviewRule', preview_json: { exact, text: 'Ask first.' } })

  it('is saved once, and only as it is written', async () => {
    const { onDecision } = show(rule(true))
    const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save rule' })
    await waitFor(() => expect(isOn(save)).toBe(true))
    // The second click follows before the first has settled, and must not send the rule twice.
    fireEvent.click(save)
    await press(save)
    expect(onDecision).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'allow')
    cleanup()
    show(rule(false))
    expect(screen.getByRole('alert').textContent).toBe('The exact rule text is unavailable.')
  })

  it('can be saved again when it did not arrive', async () => {
    // Only the first call rejects. After that the bare mock returns undefined, which counts as
    // success for the second press.
    const { onDecision } = show(rule(true), vi.fn().mockRejectedValueOnce(new Error('offline')))
    const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save rule' })
    await waitFor(() => expect(isOn(save)).toBe(true))
    await press(save)
    expect(screen.getByRole('alert').textContent).toContain('could not be confirmed')
    // The button is disabled while sending, so focus has to be brought back to it after the
    // failure.
    expect(document.activeElement).toBe(save)
    await press(save)
    expect(screen.queryByRole('alert')).toBeNull()
    expect(onDecision).toHaveBeenCalledTimes(2)
  })
})
