/*
 * Tries the folder tools one after another on a small note and answers with a table of outcomes. A
 * tool that reports failure gets its row and the run goes on. The order matters: the note is
 * written, read, edited, copied and at last deleted, and the hash from one step is what a later
 * step expects to find.
 */
import { nameOf } from '../../data/knowledge/nodes.ts'
import type { LocalResult, LocalTool } from '../../data/localOperations.ts'
import { sha256 } from '../../sha256.ts'
import type { ChatAgent } from './chatAgent.ts'

/**
 * Has to contain "Two lamps", which the edit below replaces, giving "One lamp a box."
 */
const NOTE = 'Two lamps a box.\n'
const SOURCE = 'Launch plan.md'

/** Does everything once that an agent can do in a folder, and leaves it as it was but for one copy. */
export async function useEveryTool(agent: ChatAgent) {
  const { knowledge } = agent.world.data
  // The time in base 36 is short and fit for a file name. It keeps runs at different times from
  // using the same names.
  const stamp = agent.now().toString(36)
  const path = `Lamp notes ${stamp}.md`
  const report: string[] = []
  // Adds a row whatever the outcome, with the code of the failure if there is one. A result
  // without a hash still yields a string, so the later calls can be made.
  async function tryTool(tool: LocalTool, args: LocalResult): Promise<string> {
    const result = await agent.useFolder(tool, args)
    const isDone = result['ok'] === true
    report.push(`| ${tool} | ${isDone ? 'done' : String(result['code'] ?? 'failed')} |`)
    return typeof result['sha256'] === 'string' ? result['sha256'] : sha256('')
  }

  await agent.think('I try each tool on a small file of my own, and put everything back.')
  await tryTool('localRunCommand', { command: 'pwd && ls' })
  const written = await tryTool('localWrite', { path, content: NOTE })
  await tryTool('localRead', { path, offset: 1, limit: 200 })
  const edit = { old_text: 'Two lamps', new_text: 'One lamp' }
  const expected_sha256 = await tryTool('localEdit', { path, expected_sha256: written, ...edit })
  const destination_path = `~/${path}`
  const classification = 'internal'
  const copy = { source_path: path, destination_path, classification, expected_sha256 }
  await tryTool('localCopyToSpace', copy)
  // Without such a document the step is left out, and the table has one row less.
  const plan = knowledge.nodes.find((node) => nameOf(node.path) === SOURCE)
  if (plan) {
    await tryTool('localCopyToLocal', {
      source_path: plan.path,
      destination_path: `Launch plan ${stamp}.md`,
      expected_sha256: sha256(plan.content),
    })
  }
  // Comes after the copy, which still needs the file, and expects the hash that the edit gave
  // back.
  await tryTool('localDelete', { path, expected_sha256 })
  await agent.say(`| Tool | Outcome |\n| --- | --- |\n${report.join('\n')}`)
}
