/*
 * Plays each word that the help answer lists against a whole sample deployment and checks the
 * answers. The list comes from the help text itself, so a new story is covered without a change
 * here. Conversations are new for each word, but the deployment's data stays the same throughout.
 */
import { expect, test } from 'vitest'
import { createSampleDeployment } from '../../index.ts'

/** A clock on which nobody waits. */
function createHastyClock() {
  // Months count from zero, so this is a morning in May.
  let now = Date.UTC(2026, 4, 4, 9)
  return {
    now: () => now,
    after(ms: number, run: () => void) {
      // Runs on the next round of the event loop and moves the time by the full delay. Waits that
      // overlap therefore add up: two of a second each take the clock two seconds on.
      const timer = setImmediate(() => {
        now += ms
        run()
      })
      return () => clearImmediate(timer)
    },
  }
}

test('every word that help lists leads to an answer with all that it names', async () => {
  const { close, data, turns } = await createSampleDeployment({ clock: createHastyClock() })
  const maria = data.people[0] ?? expect.unreachable()
  async function answerTo(content: string) {
    const conversation = data.chats.start({ title: content, approve_mode: 'always' }, maria)
    const message = data.chats.say(conversation, { role: 'user', content })
    // Stories that ask for permission would wait forever without this. Taking the proposals out of
    // the list decides each of them once.
    const allowing = setInterval(() => {
      for (const { id } of conversation.pending_proposals.splice(0)) data.decided(id, 'allow')
    }, 5)
    await turns.ended(turns.begin(conversation, maria, message).id)
    clearInterval(allowing)
    return conversation.messages.at(-1) ?? expect.unreachable()
  }

  // Cuts off the second table, whose words concern the connection and are not played here.
  const [forAgent = ''] = (await answerTo('help')).content.split('| The connection |')
  const words = [...forAgent.matchAll(/^\| \*\*(.+?)\*\*/gm)].map(([, word = '']) => word)
  // Keeps the test from passing with nothing checked if the table changes and the pattern no
  // longer fits.
  expect(words.length).toBeGreaterThan(20)
  const answers = new Map<string, string>()
  for (const word of words) {
    const { citations = [], completion_status, content } = await answerTo(word)
    // The word stands on both sides so that a failure shows which one it was.
    expect([word, completion_status]).toEqual([word, word === 'fail' ? 'failed' : 'succeeded'])
    expect(content).not.toMatch(/\{\{|undefined|\[\^/)
    for (const { locator } of citations) expect([word, locator?.line_start]).not.toEqual([word, 0])
    answers.set(word, content)
  }
  // Three of them end like the answer to any other message, and one begins where another ended.
  expect(new Set(answers.values()).size).toBe(words.length - 3)
  // With 860 steps, a step has to average about 233 bytes to get there.
  expect(Buffer.byteLength(answers.get('very long') ?? '')).toBeGreaterThan(200_000)
  await close()
})
