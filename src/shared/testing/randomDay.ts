import { pick } from './randomFrom'

/**
 * All that people may do and that may befall them, by its name, with how often it happens. The two numbers choose the
 * details.
 */
export type Acts<Play, Person> = Readonly<
  Record<
    string,
    readonly [often: number, act: (play: Play, person: Person, a: number, b: number) => unknown]
  >
>

/** What happens to whom. */
export type Step = readonly [name: string, person: number, a: number, b: number]

const STEPS = 40

/** Returns what makes up days with so many people, for an `attack`. */
export function dayPlanner(acts: Acts<never, never>, people: number) {
  const names = Object.entries(acts).flatMap(([name, [often]]) => Array<string>(often).fill(name))
  return (random: () => number): Step[] =>
    Array.from({ length: STEPS }, () => [
      pick(names, random()) ?? '',
      Math.floor(random() * people),
      random(),
      random(),
    ])
}
