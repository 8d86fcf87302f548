import type { SampleDeployment } from '@loomwell/sample-deployment'
import { uniqueId } from '@shared/ids/uniqueId'
import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { pick, randomFrom } from '@shared/testing/randomFrom'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { it } from 'vitest'
import { pageText } from './documentFormat'
import { type DocumentWindow, openWindow } from './testing/documentWindow'
import { createHeldRequests } from './testing/heldRequests'
import { joinByHand, LABELS, type Plan, plans } from './testing/plans'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of the rules by which documents are saved. */
const rounds = attackRounds(20)
const STEPS = 80
/** A program that is killed loses no more than the last words. */
const LAST_WORDS_MS = 500

/**
 * Two people and an agent write the same lines; each step is a number that says how. Returns the words that the
 * deployment does not have once.
 */
async function play(deployment: SampleDeployment, plan: Plan, steps: readonly number[]) {
  let randomOfStep = randomFrom(1)
  const random = () => randomOfStep()
  const oneOf = (numbers: readonly number[]) => pick(numbers, random()) ?? 0
  const clock = createTestClock()
  const requests = createHeldRequests(random)
  const { knowledge, people } = deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  const path = `engineering/${uniqueId()}.md`
  const content = plan.write((label) => label)
  const node = knowledge.create({ kind: 'document', path, content }, maria)
  const surroundings = { deployment, path, format: plan.format, clock, requests, random }

  const words: { text: string; writer: number; at: number; isKept: boolean }[] = []
  function addWord(writer: number, isKept = true) {
    const text = `w${words.length}.`
    words.push({ text, writer, at: clock.now(), isKept })
    const label = LABELS[oneOf([0, 1, 2, 3, 4, 5])] ?? ''
    return (document: string) => document.replace(label, `${label} ${text}`)
  }

  function type({ index, state, screen }: DocumentWindow) {
    const { resolve, canEdit } = state()
    // A last letter may still come after the text was made inert.
    if ((resolve || !canEdit) && random() < 0.9) return
    screen().change(addWord(index, canEdit || plan.format !== pageText))
  }

  function answer({ session, state }: DocumentWindow) {
    const { resolve, isResolving, leftOver } = state()
    if (!resolve && leftOver.length > 0) session.restoreLeftOver()
    if (resolve && !isResolving)
      void session.resolveConflict(joinByHand(resolve.mergedContent, plan))
  }

  async function restart({ index, kill }: DocumentWindow) {
    for (const word of words)
      if (word.writer === index && word.at > clock.now() - LAST_WORDS_MS) word.isKept = false
    return openWindow(surroundings, index, await kill())
  }

  const windows = [await openWindow(surroundings, 0), await openWindow(surroundings, 1)]
  for (const step of steps) {
    randomOfStep = randomFrom(step)
    const index = oneOf([0, 1])
    const window = windows[index]
    if (!window) continue
    const chance = random()
    if (chance < 0.3) type(window)
    else if (chance < 0.65) await requests.letOneGo()
    else if (chance < 0.75) await clock.advance(oneOf([100, 400, 800, 5000]))
    else if (chance < 0.8) await window.hearNews()
    else if (chance < 0.83)
      knowledge.commit(node, addWord(-1)(node.content), { id: 'agent', label: 'Agent' })
    else if (chance < 0.87) window.screen().catchUp()
    else if (chance < 0.9) window.comeBack()
    else if (chance < 0.95) answer(window)
    else if (chance < 0.97) window.screen().setCanEdit(!window.state().canEdit)
    else windows[index] = await restart(window)
    await new Promise(setImmediate)
  }

  const hasUnsaved = ({ state }: DocumentWindow) => state().isDirty || state().leftOver.length > 0
  for (let round = 0; round < 30 && (round === 0 || windows.some(hasUnsaved)); round += 1) {
    for (const window of windows) {
      window.screen().setCanEdit(true)
      window.screen().catchUp()
      answer(window)
      void window.session.save()
      await new Promise(setImmediate)
      await requests.answerAll()
    }
  }
  const wrong = words.filter(({ text, isKept }) => isKept && node.content.split(text).length !== 2)
  return wrong.map(({ text }) => `not there once: ${text}`)
}

it.each(plans)(
  'no word of $kind is lost or stored twice, whatever fails, crashes and collides',
  { timeout: attackTimeout(rounds) },
  async (plan) => {
    const deployment = await startDeployment()
    await attack({
      rounds,
      plan: (random) => Array.from({ length: STEPS }, () => Math.floor(random() * 1_000_000)),
      play: (steps) => play(deployment, plan, steps),
    })
  },
)
