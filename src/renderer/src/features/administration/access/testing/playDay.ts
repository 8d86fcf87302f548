/*
 * Plays a planned day of random steps with two administrators in one world and returns what went
 * wrong as lines of text. `playDay` runs each step through the table of acts, lets everybody look
 * at their window, and then has `comeToRest` put things right and press buttons until nothing is
 * open. Only after that are the administrators' own problems gathered, the pages compared with the
 * stored facts, and changes sought that nobody confirmed. The numbers `a` and `b` of a step settle
 * every detail of it.
 */
import { mishaps } from '@shared/testing/mishaps'
import { type Acts, dayPlanner, type Step } from '@shared/testing/randomDay'
import { pick } from '@shared/testing/randomFrom'
import type { AccessWorld } from './accessWorld'
import { type Administrator, createAdministrator } from './administrator'

interface Play {
  world: AccessWorld
  people: readonly Administrator[]
}

/**
 * `playDay` calls the second element of an entry. For `wait`, b = 0.5 passes 1800 ms when a is
 * below 0.7, and 30,000 ms otherwise.
 */
const acts: Acts<Play, Administrator> = {
  choose: [4, (_, person, a, b) => person.window().choose({ role: digit(a), space: digit(b) })],
  press: [60, (_, person, a, b) => person.press(a, b)],
  leave: [2, (_, person) => person.window().leave()],
  reload: [2, (_, person) => person.reload()],
  wait: [16, ({ world }, _, a, b) => world.pass(a < 0.7 ? 300 + b * 3000 : b * 60_000)],

  ...mishaps,
  hurry: [2, ({ world }, _, a) => (world.deployment.settings.accessDraftSeconds = 5 + a * 60)],
  takeRights: [1, takeRights],
  changeElsewhere: [3, changeElsewhere],
}
/**
 * Turns 0.37 into 3. The result may exceed the length of a list, since the page wraps it round
 * when it reads.
 */
const digit = (chance: number) => Math.floor(chance * 10)

export const planDay = dayPlanner(acts, 2)

/** Returns what is wrong after the steps, when nothing fails any more. */
export async function playDay(
  world: AccessWorld,
  steps: readonly Step[],
  tell: (line: string) => void,
): Promise<string[]> {
  world.reset()
  const people = [createAdministrator(world, 0), createAdministrator(world, 1)]
  const play: Play = { world, people }
  await world.pass(200)
  for (const [name, index, a, b] of steps) {
    const person = people[index]
    if (!person) continue
    await acts[name]?.[1](play, person, a, b)
    // Some things happen at once.
    if (a < 0.7) await world.pass(100)
    // Everybody looks, not only whoever acted, because a step can change what the other window
    // shows.
    for (const each of people) each.look()
    tell(`${name} by ${index}: ${onScreen(person)}`)
  }
  await comeToRest(play)
  const problems = people.flatMap((person) => [...person.problems(), ...misread(world, person)])
  // Each administrator checks only their own confirmations, so a change that belongs to neither of
  // them has to be found here.
  for (const { draftId } of world.carriedOut)
    if (!people.some((person) => person.hasConfirmed(draftId)))
      problems.push(`nobody has confirmed: ${draftId}`)
  // Windows are closed last, because the checks above still read from them.
  for (const person of people) {
    tell(`in the end: ${onScreen(person)}`)
    person.window().close()
  }
  return problems
}

/** Nothing goes wrong any more, and everybody closes what is open, and finds out about what is not settled. */
async function comeToRest({ people, world }: Play) {
  world.way.putRight()
  for (const person of people) person.window().comeBack()
  // A request may be held up for 40 s and then fail, and the next attempt waits as long again.
  await world.pass(120_000)
  // Stops after ten rounds at the latest. Whoever is still busy then is reported by `problems`,
  // not here.
  for (let round = 0; round < 10 && !people.every((each) => each.isAtRest()); round += 1) {
    for (const person of people) {
      // Looking comes before pressing: a refusal has to be noted while its review is still open,
      // as the press may close it.
      person.look()
      // What is refused for good is closed. All other buttons have to lead on.
      const isRefused = round > 5 && person.state().review?.phase === 'refused'
      // With 0.5 a press never cancels a review, and an unsettled change is checked rather than
      // discarded. With 0 a review that is still refused from the seventh round on is cancelled.
      if (!person.isAtRest()) person.press(isRefused ? 0 : 0.5, 0)
    }
    await world.pass(1000)
  }
  for (const person of people) person.look()
}

/** What a page shows otherwise than it is stored. */
function misread({ deployment, facts }: AccessWorld, person: Administrator): string[] {
  const shown = person.window().shown()
  // A page that shows nothing has an undefined revision and is reported here too, so below this
  // line `shown` is present.
  if (shown?.profile.revision !== deployment.data.access.revision())
    return [`shows old access: ${shown?.profile.revision}`]
  const { assignments, members, role, space } = shown
  const read = [
    `${role.id} is ${role.name}`,
    ...role.capabilities.map((key) => `${role.id} allows ${key}`),
    ...members.map(({ subject_id }) => `${role.id} has ${subject_id}`),
    ...role.spaces.map(({ level, space_id }) => `${role.id} opens ${space_id} ${level}`),
    ...assignments.flatMap((each) =>
      each.kind === 'direct' ? `${space.id} lets in ${each.user_id} ${stored[each.level]}` : [],
    ),
  ]
  // Only facts about the Role and Space on screen can be compared. The space after the Role's id
  // keeps `r1` from matching facts of `r10`.
  const about = facts().filter(
    (fact) => fact.startsWith(`${role.id} `) || fact.startsWith(`${space.id} lets`),
  )
  // Keeps what stands on one side only, so both a stored fact that is not shown and a shown fact
  // that is not stored are reported.
  const wrong = [...about, ...read].filter((fact) => !about.includes(fact) || !read.includes(fact))
  return wrong.map((fact) => `shown wrongly: ${fact}`)
}
/**
 * The page's levels in the words of the stored facts, which say `admin` for a manager.
 */
const stored: Readonly<Record<string, string>> = {
  reader: 'reader',
  writer: 'writer',
  manager: 'admin',
}

/** Somebody is no administrator for a while. */
function takeRights(play: Play, _: Administrator, a: number, b: number) {
  const { access } = play.world.deployment.data
  const { id } = pick(play.world.administrators, a) ?? {}
  const role = access.roles.find(({ default_key }) => default_key === 'super_admin')
  if (!id || !role) return
  play.world.changeElsewhere(() => (role.members = role.members.filter((each) => each !== id)))
  // The rights come back after up to ten seconds, 5000 ms for b = 0.5. If the person has been made
  // a member again meanwhile, nothing is added, so the id does not appear twice.
  play.world.way.passes(b * 10_000, () => {
    if (role.members.includes(id)) return
    play.world.changeElsewhere(() => (role.members = [...role.members, id]))
  })
}

function changeElsewhere({ world }: Play, _: Administrator, a: number) {
  const role = pick(world.deployment.data.access.roles, a)
  // A fixed Role keeps its capabilities; any other has them all replaced by a single one.
  world.changeElsewhere(() => {
    if (role && !role.fixed) role.capabilities = a < 0.5 ? ['view_usage'] : ['manage_email']
  })
}

function onScreen(person: Administrator): string {
  const { review, ...state } = person.state()
  const { error, isExpired, phase, preview, wasSent } = review ?? {}
  const change = review && { operation: preview?.operation, phase, isExpired, wasSent, error }
  const { checkError, isPreparing, isUnresolved, lastChange, outcome } = state
  // The refusal is put into a string first, because `JSON.stringify` would write an Error as an
  // empty object.
  return JSON.stringify({
    isPreparing,
    isUnresolved,
    checkError,
    outcome,
    last: lastChange?.command.kind,
    change,
    refusal: `${person.refusal()}`,
  })
}
