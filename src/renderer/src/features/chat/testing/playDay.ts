/*
 * Plays a list of steps in two windows of one program and returns the problems that remain once
 * everything has come to rest. Time passes after each act, and words notes where the written words
 * have arrived. Then the day calms down, the windows are compared with their deployments, and a
 * restarted program reads all chats again. The checks of words and decisions come after that, when
 * waiting messages have had their chance to arrive or to return as drafts.
 */
import { mishaps } from '@shared/testing/mishaps'
import { dayPlanner, type Step } from '@shared/testing/randomDay'
import { createWindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import { messageText } from '@renderer/features/transcript'
import { calmDown, calmUntil } from './calmDown'
import { type ChatWindow, openWindow } from './chatWindow'
import { comingAndGoing } from './comingAndGoing'
import { comeToRest, compareChats } from './compareChats'
import { mainChat } from './mainChat'
import { besideDocument, inCalendar } from './otherChats'
import type { ChatActs, Play } from './play'
import { createWords } from './words'
import { PLACES, type World } from './world'

const acts: ChatActs = {
  ...mainChat,
  ...besideDocument,
  ...inCalendar,
  ...comingAndGoing,
  ...mishaps,
}
export const planDay = dayPlanner(acts, 2)

/** Returns what is wrong after the steps, when nothing fails any more. */
export async function playDay(
  world: World,
  steps: readonly Step[],
  tell: (line: string) => void,
  createProgram = createWindowedProgram,
) {
  const program = createProgram(
    world.clock,
    world.deployments.map(({ origin }) => origin),
  )
  // Both begin at deployment 0, so they can act on the same chats at the same time.
  const windows = [openWindow(world, program, 0), openWindow(world, program, 0)]
  const words = createWords(world, program, windows)
  const now: Play = { world, program, windows, words, decisions: new Map() }
  await world.pass(300)
  for (const [name, index, a, b] of steps) {
    const window = windows[index]
    const [, act] = acts[name] ?? []
    // A step with an unknown name or window is passed over, and no time passes for it.
    if (!window || !act) continue
    await act(now, window, a, b)
    await world.pass(50)
    // Looks after each step, because words remembers every message that ever held a word. One that
    // was in two messages is found even if one of these is gone by the end.
    words.look()
    tell(`${name} in ${index}: ${onScreen(windows[index])}`)
  }

  await calmDown(now, 120_000)
  // Turns also run in a deployment that no window shows, so both places are awaited.
  await calmUntil(now, () =>
    PLACES.every((place) => world.chatsOf(place).every((chat) => !chat.active_turn)),
  )
  for (const window of windows) await comeToRest(now, window)
  const problems: string[] = []
  for (const window of windows) {
    problems.push(...(await compareChats(now, window)))
    tell(`compared: ${onScreen(window)}`)
  }
  // What a window has put away meanwhile comes back as well.
  const [first] = windows
  if (first) {
    // Goes from 0 to 1 or from 1 to 0; the comparison that follows is with the chats of the new
    // place.
    await first.leave('switch', first.place === 0 ? 1 : 0)
    await world.pass(20_000)
    problems.push(...(await compareChats(now, first)))
  }
  // Each tab of a browser has its own.
  for (const _ of windows) await readAllChats(now)
  problems.push(...words.problems(), ...ignoredDecisions(now))
  program.end()
  // Must follow the checks, since it removes the very chats that they read.
  world.empty()
  return problems
}

/** What is on its way when the program ends comes back as a draft, and whoever opens its chat finds out whether it has arrived. */
async function readAllChats({ program, windows, world }: Play) {
  // The list keeps windows that are closed already, so on the second call close reaches them again
  // and must bear that.
  for (const window of windows) window.close()
  program.restart()
  await world.pass(1000)
  const window = openWindow(world, program, 0)
  for (const place of PLACES) {
    // The new window begins at 0, so only place 1 needs a change.
    if (place !== window.place) await window.leave('switch', place)
    await world.pass(10_000)
    for (const { id, scoped_loomwell_path } of world.chatsOf(place))
      if (!scoped_loomwell_path) await window.chat.openChatConversation(id)
    window.beside()?.start()
    window.calendar.open()
    await world.pass(20_000)
    window.calendar.close()
  }
  window.close()
  await world.pass(1000)
}

/** The agents say in the end what they were allowed. */
const ignoredDecisions = ({ decisions, world }: Play): string[] =>
  PLACES.flatMap((place) => world.chatsOf(place))
    .flatMap(({ messages }) => messages)
    .flatMap(({ content, turn_id }) => {
      // "You allowed it" at the start of a line gives true, "You allowed nothing" false. After a
      // deny the first is a problem, the second is not.
      const isAllowed = /^You allowed (it|nothing)/m.exec(content)?.[1] === 'it'
      const decision = decisions.get(turn_id ?? '')
      if (!decision || !content.includes('You allowed')) return []
      return isAllowed === (decision === 'allow') ? [] : `did not do as told: ${content}`
    })

/**
 * For a window that is missing every field is undefined, and the result is "{}".
 */
function onScreen(window?: ChatWindow): string {
  const { draft, error, messages, queuedMessages, status } = window?.shown() ?? {}
  const texts = messages?.map((each) => `${each.kind}: ${messageText(each).slice(0, 30)}`)
  const queue = queuedMessages?.map(({ isSteering, text }) => (isSteering ? `> ${text}` : text))
  return JSON.stringify({ status, error, draft, queue, texts })
}
