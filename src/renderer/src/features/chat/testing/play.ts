import type { Acts } from '@shared/testing/randomDay'
import type { WindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import type { ChatWindow } from './chatWindow'
import type { Words } from './words'
import type { World } from './world'

/** What people do with the program, and what goes wrong meanwhile. */
export interface Play {
  world: World
  program: WindowedProgram
  windows: ChatWindow[]
  words: Words
  /** What people have said to agents that asked, by the turns of these. */
  decisions: Map<string, 'allow' | 'deny'>
}

export type ChatActs = Acts<Play, ChatWindow>

const STORIES =
  `help, help, think, Where does it stand?, slow, slow, A long guide, fail, help doubt, help silence,
  think hesitate, help unavailable, help twice, slow drop, slow restart, slow gap, slow shuffle, slow resync,
  slow stubborn, slow deaf, two agents, approve command, approve edit, delegate order`.split(/,\s*/)

/** The draft with another word at its end. Its first words choose what the agent does. */
export const writeOn = (draft: string, word: string, chance: number): string =>
  `${draft || STORIES[Math.floor(chance * STORIES.length)]} ${word}`
