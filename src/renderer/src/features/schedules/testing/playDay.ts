/*
 * Plays a day of random steps in two windows of the schedules page and returns what is wrong at
 * its end. planDay makes the steps from the acts, and playDay carries them out one by one on the
 * window each names. Then it puts the connection right, finishes open forms, and compares windows,
 * drafts and deployment. The acts share one Play; since no typed word comes twice, a text that is
 * lost or doubled can be traced by its word.
 */
import { fireSchedule } from '@loomwell/sample-deployment'
import { fireEvent } from '@testing-library/react'
import { vi } from 'vitest'
import { mishaps } from '@shared/testing/mishaps'
import { type Acts, dayPlanner, type Step } from '@shared/testing/randomDay'
import { pick } from '@shared/testing/randomFrom'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { createScheduleClient } from '@renderer/services/loomwell/schedules/scheduleClient'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { SCHEDULE_STATUSES } from '../list/scheduleStatuses'
import { openWindow, type ScheduleWindow } from './scheduleWindow'
import type { World } from './world'

/** A run that says nothing is given up after ten minutes. */
const LONGEST_RUN_MS = 11 * 60_000

interface Play {
  world: World
  /**
   * Steps name a window by its index here. A reload replaces the entry, so a window must be looked
   * up again after each act.
   */
  windows: ScheduleWindow[]
  /** What people have typed and not given up. */
  typed: Set<string>
  /** What may be there twice, and nobody could know. */
  overtaken: Set<string>
  /** A word that nobody has typed before. */
  newWord(): string
}

const FIELDS = ['Title', 'Instructions']
const wordsIn = (text: string): string[] => text.match(/w\d+\./g) ?? []
const textsOf = ({ field }: ScheduleWindow) => FIELDS.map((label) => field(label)?.value ?? '')

/**
 * Does nothing if the page has no such field, as when no form is open.
 */
function fill({ field }: ScheduleWindow, label: string, value: string) {
  const input = field(label)
  if (input) fireEvent.change(input, { target: { value } })
}

/** Opens a form, or writes on in the one that is open. */
function write({ newWord, typed }: Play, window: ScheduleWindow, a: number, b: number) {
  const label = pick(FIELDS, a) ?? ''
  const input = window.field(label)
  // Opening a form is a step of its own, and typing takes another one. If editing was wanted but
  // can't be pressed, a new schedule is begun instead.
  if (!input) return (b < 0.5 && window.press('Edit schedule')) || window.press('New schedule')
  // Leaves before a word is made, so that nothing counts as typed that never reached the field.
  if (input.readOnly) return
  const word = newWord()
  typed.add(word)
  fill(window, label, `${input.value} ${word}`.trim())
}

function cancel({ typed }: Play, window: ScheduleWindow) {
  // Read before the press, because the fields may be gone after it. Words given up this way leave
  // the typed ones, and nobody looks for them at the end.
  const given = textsOf(window).join(' ')
  if (!window.press('Cancel')) return
  for (const word of typed) if (given.includes(word)) typed.delete(word)
}

function chooseTime(_: Play, window: ScheduleWindow, a: number, b: number) {
  window.press(a < 0.4 ? 'Recurring' : 'One-shot')
  // For b from 0 to just under 1 the day runs from 1 to 9, so the fixed zero before it is enough:
  // 0.5 gives 1 + 4, which is 2026-03-05.
  fill(window, 'When', `2026-03-0${1 + Math.floor(b * 9)}T09:00`)
}

/** Says what is still missing, and sends the form. */
function submit({ newWord, overtaken, world }: Play, window: ScheduleWindow) {
  // These words aren't added to the typed ones: they are checked for being there twice, but not
  // for being lost.
  for (const label of FIELDS) if (!window.field(label)?.value.trim()) fill(window, label, newWord())
  if (!window.field('When')?.value) fill(window, 'When', '2026-05-01T09:00')
  // One that was given up may still arrive: without a key, the deployment can't know that it is the same.
  const isOvertaking = world.deployment.traffic
    .to('POST', '/v1/schedules')
    .some(({ body, status }) => body === null && status === null)
  // Taken before the press, which may close the form.
  const text = textsOf(window).join(' ')
  // Where there is no button to create, the form belongs to an existing schedule and saving it
  // can't make a second one. So only words of a creation can be marked as overtaken.
  if (!window.press('Create schedule')) window.press('Save changes')
  else if (isOvertaking) for (const word of wordsIn(text)) overtaken.add(word)
}

function remove(_: Play, { press }: ScheduleWindow) {
  if (!press('Delete schedule')) return
  // Searched in the whole document, and the second press is confined to the dialog, which need not
  // lie within the element of the window.
  const dialog = document.querySelector('[role=dialog]')
  if (dialog) press('Delete', dialog)
}

/** Follows the notice of a run into its chat, and from there back to the schedule. */
function view({ world }: Play, { toasts, openedChats, openFromChat }: ScheduleWindow, a: number) {
  pick(toasts.getToasts(), a)?.action?.onClick()
  // The action of a notice puts the id of its chat into openedChats, and it is taken out again
  // here.
  const id = openedChats.pop()
  const schedule = id && world.stored().find(({ conversation_id }) => conversation_id === id)
  return schedule && openFromChat(schedule.id)
}

/**
 * Changes something from a session of its own, past both windows, so they have to learn of it from
 * the deployment.
 */
async function elsewhere({ newWord, world }: Play, _: ScheduleWindow, a: number, b: number) {
  const client = createScheduleClient(connectAsPage(signInTo(world.deployment).session))
  const schedule = pick(world.stored(), a)
  if (!schedule) return
  const { id, title } = schedule
  const timing = { kind: 'one_shot', timezone: 'UTC', when: '2026-04-01T09:00' } as const
  // The ranges of b: below 0.4 a longer title, below 0.6 deletion, below 0.8 a revert, and from
  // there on a new schedule.
  const change =
    b < 0.4
      ? client.updateSchedule(id, { title: `${title} ${newWord()}` })
      : b < 0.6
        ? client.deleteSchedule(id)
        : b < 0.8
          ? client.revertSchedule(id)
          : client.createSchedule({ title: newWord(), prompt: newWord(), ...timing })
  // Nobody waits for the change, and it may fail. Without the catch, that would surface as an
  // unhandled rejection.
  change.catch(() => undefined)
}

function showAll({ press }: ScheduleWindow) {
  // 'Show all' is there only when no schedule matches, and it does the whole work. Otherwise the
  // menu is opened and each unchecked status clicked.
  if (press('Show all') || !press('Filter schedules')) return
  // querySelectorAll returns a fixed list, so items that become checked don't drop out of the
  // loop.
  for (const item of document.querySelectorAll('[role=menuitemcheckbox][aria-checked=false]'))
    press(item)
  press('Filter schedules')
}

function reload({ windows, world }: Play, window: ScheduleWindow) {
  window.close()
  // The new window gets the drafts of the old one, as a page does that is loaded again: what was
  // typed has to come back.
  windows[windows.indexOf(window)] = openWindow(world, window.drafts)
}

const acts: Acts<Play, ScheduleWindow> = {
  open: [10, (_, window, a) => window.press(pick(window.cards(), a))],
  write: [36, write],
  time: [5, chooseTime],
  submit: [16, submit],
  cancel: [2, cancel],
  delete: [5, remove],
  revert: [5, (_, window) => window.press('Revert cancellation')],
  view: [4, view],
  fire: [
    5,
    ({ world }, _, a, b) => {
      const schedule = pick(world.stored(), a)
      const run = schedule && fireSchedule(world.deployment, schedule, { fails: b < 0.5 })
      // Its agent may still be at work.
      void run?.catch(() => undefined)
    },
  ],
  showAll: [3, (_, window) => showAll(window)],
  elsewhere: [8, elsewhere],
  wait: [14, ({ world }, _, a, b) => world.pass(a < 0.6 ? b * 3000 : b * 40_000)],
  reload: [2, reload],
  ...mishaps,
}

export const planDay = dayPlanner(acts, 2)

/** Returns what is wrong after the steps, when nothing fails any more. */
export async function playDay(world: World, steps: readonly Step[], tell: (line: string) => void) {
  let words = 0
  const windows = [0, 1].map(() => openWindow(world, createPageDraftKeeper()))
  const play: Play = {
    world,
    windows,
    typed: new Set(),
    overtaken: new Set(),
    // The dot ends the word. Without it, the search for w1 would also find w12.
    newWord: () => `w${(words += 1)}.`,
  }
  // Watches from before the first step, so that words of schedules later renamed or deleted still
  // count as having arrived.
  const told = vi.spyOn(world.deployment.events, 'publish')
  await world.pass(300)
  for (const [name, index, a, b] of steps) {
    const window = windows[index]
    if (!window) continue
    await acts[name]?.[1](play, window, a, b)
    await world.pass(50)
    // Looked up again, since a reload has put another window in this place.
    tell(`${name} in ${index}: ${windows[index]?.text()}`)
  }

  // The connection has to work before time passes, so that whatever is still under way can settle
  // before the forms are finished.
  world.way.putRight()
  await world.pass(120_000)
  for (const window of windows) {
    showAll(window)
    await finishForm(play, window)
  }
  // Comes after the last forms, so that runs still silent are given up before the notices are
  // compared.
  await world.pass(LONGEST_RUN_MS)
  const problems = windows.flatMap((window) => compare(play, window))
  const kept = JSON.stringify(
    await Promise.all(windows.map(({ drafts }) => readAll(world, drafts))),
  )
  /** Each word that the deployment has ever had. */
  const stored = new Set(wordsIn(JSON.stringify(told.mock.calls)))
  told.mockRestore()
  // A word is lost if the deployment never had it and no draft holds it. One that was overwritten
  // later had arrived and is no loss.
  for (const word of play.typed)
    if (!stored.has(word) && !kept.includes(word)) problems.push(`lost: ${word}`)
  // A word in two schedules means that one creation was carried out twice, unless submit has
  // marked it as overtaken.
  for (const word of stored) {
    const having = world.stored().filter(({ title, prompt }) => `${title} ${prompt}`.includes(word))
    if (having.length > 1 && !play.overtaken.has(word)) problems.push(`there twice: ${word}`)
  }
  for (const window of windows) window.close()
  // Resets the data for the next day in this world, so it must follow all comparisons with what is
  // stored.
  world.empty()
  return problems
}

const readAll = ({ deployment, person }: World, drafts: ScheduleWindow['drafts']) =>
  drafts.read({ instanceId: deployment.origin, userId: person.id })

/** Whoever has begun a schedule wants to have it in the end. */
async function finishForm(play: Play, window: ScheduleWindow) {
  // Ends as soon as the form is gone. One still open after three attempts is reported by compare.
  for (let attempt = 0; attempt < 3 && window.field('Title'); attempt += 1) {
    submit(play, window)
    await play.world.pass(2000)
  }
}

function compare({ world }: Play, window: ScheduleWindow): string[] {
  const labelOf = (status: string) =>
    SCHEDULE_STATUSES.find(({ value }) => value === status)?.label ?? ''
  const problems: string[] = []
  // The text of a card begins with title and label, as in 'w3.Active', and goes on with its times.
  // Hence the comparison by beginnings, which also needs the filter to show everything.
  const expected = world.stored().map(({ title, status }) => title + labelOf(status))
  const shown = window.cards().map(({ textContent }) => textContent)
  if (
    shown.length !== expected.length ||
    !shown.every((text, index) => text.startsWith(expected[index] ?? ''))
  )
    problems.push(`other list: ${JSON.stringify({ shown, expected })}`)
  if (window.field('Title')) problems.push(`form stays open: ${window.text()}`)
  if (window.isWaiting()) problems.push(`waits for ever: ${window.text()}`)
  const toasts = window.toasts.getToasts()
  if (toasts.length > 0) problems.push(`notice stays: ${JSON.stringify(toasts)}`)
  // Without a selected card the index is -1, chosen is undefined, and the detail isn't checked.
  // Otherwise the index serves for both lists, as they should have the same order.
  const selected = window.cards().findIndex((card) => card.matches('[aria-current]'))
  const chosen = world.stored()[selected]
  if (chosen && ![chosen.title, chosen.prompt].every((text) => window.detail().includes(text)))
    problems.push(`other detail: ${JSON.stringify({ shown: window.detail(), chosen })}`)
  return problems
}
