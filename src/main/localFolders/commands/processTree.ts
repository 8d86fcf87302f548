import { readdir, readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

const COMMAND = 'AGENT_COMMAND'
const CONVERSATION = 'AGENT_CONVERSATION'
const ROUNDS = 5

/** Every process of a command carries this in its environment; children inherit it. */
export const markOf = (commandId: string, conversationId: string) => ({
  [COMMAND]: commandId,
  [CONVERSATION]: conversationId,
})

/** Kills the process group of the first process, then whatever had left it. */
export async function killTree(commandId: string, firstId: number): Promise<void> {
  killProcess(-firstId)
  await killMarked(commandId)
}

/** Ends what a command left running when the program was killed. */
export const killMarked = (commandId: string) => killAll(`${COMMAND}=${commandId}`)

/** Ends what the agents of a conversation left running in its folder. */
export const killCommandsOf = (conversationId: string) =>
  killAll(`${CONVERSATION}=${conversationId}`)

async function killAll(mark: string): Promise<void> {
  for (let round = 0; round < ROUNDS; round++) {
    const left = await findMarked(Buffer.from(`${mark}\0`))
    if (left.filter(killProcess).length === 0) return
    await wait(20)
  }
}

/** Returns false when it has ended already. */
function killProcess(id: number): boolean {
  try {
    process.kill(id, 'SIGKILL')
    return true
  } catch {
    return false
  }
}

async function findMarked(mark: Buffer): Promise<number[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  const found = await Promise.all(
    // Unreadable are the processes of other people and those that have just ended.
    ids.map(async (id) =>
      (await readFile(`/proc/${id}/environ`).catch(() => Buffer.alloc(0))).includes(mark),
    ),
  )
  return ids.filter((_, place) => found[place]).map(Number)
}
