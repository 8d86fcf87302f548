import type { ConnectPreparedResult, LoomwellBridge } from '@shared/bridge'
import { uniqueId } from '@shared/ids/uniqueId'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type { ChatThreadState } from './chatSessionTypes'
import { createChatThread, projectIdOf, targetOf, type ChatThreadKey } from './chatThread'
import type { ConversationList } from './conversationList'
import { pendingSummary } from './conversationRows'
import type { LocalFolderActions, LocalFolderOptions } from './specialActionTypes'
import type { ActivationPorts, ThreadActivation } from './threadActivation'

interface LocalFolderPorts extends Pick<WorkspacePorts, 'connection'> {
  /** Absent on the web. */
  bridge?: Pick<LoomwellBridge, 'localBridge'>
  project: ActivationPorts['project']
  list: ConversationList
  threads: ThreadActivation
}

const failed = (error: string): ConnectPreparedResult => ({
  conversation: null,
  connection: null,
  shortcut: null,
  error,
})

const TOO_LATE = 'A local folder can only be added before the first Chat turn.'
const UNAVAILABLE = 'Local Folder setup is unavailable. You can still use ordinary Chat.'
const CHANGED = 'Chat changed while folder setup was open. Nothing was connected to the new Chat.'

/** Lets the agent of a new chat work in a folder of this computer, from its first turn on. */
export function createLocalFolderSetup(
  store: StoreApi<ChatThreadState>,
  { bridge, connection, project, list, threads }: LocalFolderPorts,
): LocalFolderActions {
  const setups = createStore<ReadonlySet<ChatThreadKey>>(() => new Set())
  const projectTarget = () => project.store.getState().activeChatProjectTarget
  const threadOf = (key: ChatThreadKey) =>
    store.getState().chatThreads.get(key) ??
    createChatThread({ key, projectTarget: projectTarget() })

  /** Everything that the folder was chosen for. */
  function circumstances(key: ChatThreadKey) {
    const { approveMode, conversationId, messages, pendingTitle, status, ...thread } = threadOf(key)
    return JSON.stringify([
      store.getState().activeChatKey === key,
      projectTarget(),
      thread.projectTarget ?? projectTarget(),
      approveMode,
      conversationId,
      pendingTitle,
      messages.length > 0 || status === 'streaming',
    ])
  }

  /** The conversation is named before it exists, so that a second attempt prepares the same one. */
  function reserveConversation(key: ChatThreadKey): string {
    const { conversationId, localFolderSetupId } = threadOf(key)
    const id = conversationId ?? localFolderSetupId ?? uniqueId()
    if (!conversationId && !localFolderSetupId)
      threads.updateThread(key, (thread) => ({ ...thread, localFolderSetupId: id }), {
        projectTarget: projectTarget(),
      })
    return id
  }

  function bind(
    key: ChatThreadKey,
    {
      company_wide_search,
      id,
      project_id,
      title,
    }: NonNullable<ConnectPreparedResult['conversation']>,
    { approveMode }: LocalFolderOptions,
    now: number,
  ) {
    const target = targetOf(project_id)
    threads.bindConversation(key, id)
    threads.updateThread(key, (thread) => ({
      ...thread,
      isRead: true,
      projectTarget: target,
      approveMode,
      companyWideSearch: company_wide_search,
      localFolderSetupId: id,
      localFolderTitle: title,
    }))
    project.selectChatProjectTarget(target)
    list.put({ ...pendingSummary(id, title, target, now), title })
  }

  async function setup(
    key: ChatThreadKey,
    options: LocalFolderOptions,
  ): Promise<ConnectPreparedResult | null> {
    const thread = threadOf(key)
    if (thread.messages.length > 0 || thread.status === 'streaming') return failed(TOO_LATE)
    const current = connection()
    if (!current || !bridge) return failed(UNAVAILABLE)
    const conversationId = reserveConversation(key)
    const before = circumstances(key)
    const { approveMode, companyWideSearch, shortcutId } = options
    const result = await bridge.localBridge.connectPrepared({
      conversationId,
      projectId: projectIdOf(thread.projectTarget ?? projectTarget()),
      companyWideSearch,
      approveMode,
      pendingTitle: thread.localFolderTitle ?? thread.pendingTitle ?? undefined,
      ...(shortcutId && { shortcutId }),
    })
    if (!result) return null
    if (current.session.signal.aborted || circumstances(key) !== before) {
      // Access ends also when the deployment cannot be told.
      if (result.connection?.active)
        await bridge.localBridge.disconnect(conversationId).catch(() => undefined)
      return failed(CHANGED)
    }
    if (result.conversation) bind(key, result.conversation, options, current.clock.now())
    return result
  }

  return {
    localFolderSetups: setups,
    async setupLocalFolder(key, options) {
      if (threads.activeKey() !== key || setups.getState().has(key)) return null
      setups.setState(new Set(setups.getState()).add(key), true)
      try {
        return await setup(key, options)
      } finally {
        setups.setState(new Set([...setups.getState()].filter((each) => each !== key)), true)
      }
    },
  }
}
