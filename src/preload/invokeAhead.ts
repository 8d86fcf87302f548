import type { PageHost } from '@loomwell/desktop-host/page'
import type { LoomwellBridge } from '@shared/bridge'
import type { JsonRecord } from '@shared/json/records'
import { createForwarders } from './forwarders'

/** What the workspace shows first, in the words in which its page asks for it. */
const FIRST_COMMANDS: readonly [command: string, args: JsonRecord][] = [
  ['loomwell_chat_conversation_list', { limit: 5 }],
  ['loomwell_chat_project_list', {}],
  ['loomwell_pinned_apps_list', {}],
]

/** The first screen has long asked by then, and later ones want to know how things are. */
const FRESH_MS = 5000

/**
 * Runs the commands of a page. The first ones of the main window are sent before its scripts are there, and whoever
 * asks the same gets their answers.
 */
export function invokeAhead(
  host: Pick<PageHost, 'request' | 'on' | 'note'>,
): LoomwellBridge['invoke'] {
  const { ask } = createForwarders(host)
  const invoke = ask('loomwell:invoke')
  const known = new Map<string, { args: string; answer: Promise<unknown> }>()

  async function askFirst() {
    const [{ role }, { accessToken }] = await Promise.all([
      ask('document-window:get-bootstrap')(),
      ask('instances:getActiveSession')(),
    ])
    if (role !== 'main' || !accessToken) return
    for (const [command, wanted] of FIRST_COMMANDS) {
      const args = { ...wanted, accessToken }
      const answer = invoke({ command, args })
      answer.catch(() => {
        // Whoever takes it hears of it.
      })
      known.set(command, { args: JSON.stringify(args), answer })
    }
    setTimeout(() => known.clear(), FRESH_MS)
  }
  askFirst().catch(() => {
    // The page asks for itself.
  })

  return (command, args) => {
    const first = known.get(command)
    known.delete(command)
    return first && first.args === JSON.stringify(args) ? first.answer : invoke({ command, args })
  }
}
