import { recordOf, textOf } from '@shared/json/records'

/** A group of conversations, with what the agent is to heed in all of them. */
export interface ChatProject {
  id: string
  name: string
  instructions: string | null
}

/** Made when there is something to sort: the first one takes long, and the first screen loads this module. */
let alphabet: Intl.Collator | undefined

/** The order in which people read projects, whatever case and accents their names have. */
export function byProjectName(one: ChatProject, other: ChatProject): number {
  alphabet ??= new Intl.Collator(undefined, { sensitivity: 'base' })
  return alphabet.compare(one.name, other.name)
}

/** Null for what is no project. */
export function parseChatProject(value: unknown): ChatProject | null {
  const { id, name, instructions } = recordOf(value)
  if (typeof id !== 'string' || !id || typeof name !== 'string') return null
  return { id, name, instructions: textOf(instructions) || null }
}
