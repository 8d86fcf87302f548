import type { PageHost } from '@loomwell/desktop-host/page'
import type { BridgeRequestChannel, BridgeRequests, PublicRoster } from '@shared/bridge'
import { recordOf } from '@shared/json/records'

/** What the workspace shows first, in the words in which its page asks for it. */
const FIRST_COMMANDS = [
  ['loomwell_chat_conversation_list', { limit: 5 }],
  ['loomwell_chat_project_list', {}],
  ['loomwell_pinned_apps_list', {}],
] as const

/** The first screen has long asked by then, and later ones want to know how things are. */
const FRESH_MS = 5000

interface FirstAnswer {
  question: string
  answer: Promise<unknown>
}

/**
 * Asks at once for what the first screen needs: the answers are there when its scripts are. Whoever asks the same first
 * gets them, unless the page has said something else on that subject, or the program has told of a change.
 */
export function withFirstAnswers(host: PageHost): PageHost {
  const known = new Map<string, FirstAnswer>()

  function askAhead<Channel extends BridgeRequestChannel>(
    channel: Channel,
    ...args: Parameters<BridgeRequests[Channel]>
  ) {
    const answer = host.request(channel, ...args) as Promise<ReturnType<BridgeRequests[Channel]>>
    answer.catch(() => {
      // Whoever takes it hears of it.
    })
    known.set(subjectOf(channel, args), { question: JSON.stringify([channel, ...args]), answer })
    return answer
  }

  async function askForWorkspace() {
    const [{ role }, roster] = await Promise.all([
      askAhead('document-window:get-bootstrap'),
      askAhead('instances:list'),
    ])
    const { activeId, activeIdentity, activeAccessToken: accessToken } = roster
    if (role !== 'main' || !activeId || !activeIdentity || !accessToken) return
    askAhead('drafts:read', { instanceId: activeId, userId: activeIdentity.id })
    for (const [command, args] of FIRST_COMMANDS) {
      askAhead('loomwell:invoke', { command, args: { ...args, accessToken } })
    }
  }

  void askAhead('personalValues:read')
  askForWorkspace().catch(() => {
    // The page asks for itself.
  })
  setTimeout(() => known.clear(), FRESH_MS)

  host.on('instances:changed', (roster) => {
    const first = known.get('instances')
    if (first) first.answer = Promise.resolve(roster as PublicRoster)
  })
  for (const subject of ['personalValues', 'drafts']) {
    host.on(`${subject}:changed`, () => known.delete(subject))
  }

  return {
    ...host,
    request(channel, ...args) {
      const subject = subjectOf(channel, args)
      const first = known.get(subject)
      known.delete(subject)
      const isSame = first && first.question === JSON.stringify([channel, ...args])
      return isSame ? first.answer : host.request(channel, ...args)
    },
  }
}

/** "drafts" of "drafts:read", "loomwell_pinned_apps" of the command "loomwell_pinned_apps_list". */
function subjectOf(channel: string, [first]: readonly unknown[]): string {
  const name = channel === 'loomwell:invoke' ? String(recordOf(first).command) : channel
  return name.replace(/[:_][^:_]*$/, '')
}
