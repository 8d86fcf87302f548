import type { HostWindows } from '@loomwell/desktop-host'
import type { PersonalValue } from '@shared/bridge'
import type { KeptDrafts } from '@shared/drafts/createKeptDrafts'
import { flag, having, nullable, text } from '@shared/json/checks'
import type { Instances } from '../instances'
import { sendToWindow } from '../windows/messages'
import type { BridgeHandlers } from './bridgeHandlers'

const isPersonalValue = having({ key: text, value: nullable(text) }, { isBrief: flag })

/** Pages ask for them before they know who is signed in. */
const ownerOf = (instanceId: string) => ({ instanceId, userId: '' })

/**
 * They lie with the drafts and go with them at the log-out: the browser's own files would hold for long what
 * was removed from them.
 */
export function personalValueHandlers(
  drafts: KeptDrafts,
  { sessions }: Pick<Instances, 'sessions'>,
  windows: HostWindows,
): BridgeHandlers<'personalValues:read' | 'personalValues:write'> {
  const brief = new Map<string, string>()

  function keep({ key, value }: PersonalValue) {
    const { instances, activeId } = sessions.publicRoster()
    // Some keys name their deployment, which may have just been left.
    const owner = instances.find(({ id }) => key.includes(id))?.id ?? activeId
    for (const { id, signedIn } of instances) {
      const text = id === owner ? (value ?? '') : ''
      // A window may still write while its person logs out.
      if (signedIn || !text) drafts.write({ ...ownerOf(id), chat: key, text })
    }
  }

  return {
    'personalValues:read': () =>
      Object.assign(
        Object.fromEntries(brief),
        ...sessions.publicRoster().instances.map(({ id }) => drafts.read(ownerOf(id))),
      ),
    'personalValues:write'({ window }, change) {
      if (!isPersonalValue(change)) throw new Error('This is no value to keep.')
      const { key, value, isBrief } = change
      if (isBrief) return void (value === null ? brief.delete(key) : brief.set(key, value))
      keep(change)
      for (const other of windows.all())
        if (other !== window) sendToWindow(other, 'personalValues:changed', change)
    },
  }
}
