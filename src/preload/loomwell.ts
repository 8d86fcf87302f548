import type { PageHost } from '@loomwell/desktop-host/page'
import type { LoomwellBridge } from '@shared/bridge'
import { withFirstAnswers } from './firstAnswers'
import { createForwarders } from './forwarders'
import { meetingsBridge, speechBridge } from './speech'

const TEXT_SCALES = [1, 1.125, 1.25]

export function createLoomwellBridge(host: PageHost, platform: string): LoomwellBridge {
  const { ask, listen, note } = createForwarders(withFirstAnswers(host))
  const invoke = ask('loomwell:invoke')
  const getBootstrap = ask('document-window:get-bootstrap')
  const notifyChatCompleted = ask('chat:completion-notification')

  return {
    invoke: (command, args) => invoke({ command, args }),
    async getPathForFile(file) {
      if (!(file instanceof File)) throw new Error('Only files have a path.')
      return host.pathOfFile(file)
    },
    openExternal: ask('shell:openExternal'),
    relaunch: ask('app:relaunch'),
    on: (channel, listener) => listen(channel)(listener),

    instances: {
      list: ask('instances:list'),
      add: ask('instances:add'),
      switch: ask('instances:switch'),
      signOut: ask('instances:signOut'),
      retrySession: ask('instances:retrySession'),
      getActiveSession: ask('instances:getActiveSession'),
      getBranding: ask('instances:getBranding'),
      refreshBranding: ask('instances:refreshBranding'),
      onChanged: listen('instances:changed'),
    },
    events: { onFrame: listen('events:frame') },
    drafts: {
      read: ask('drafts:read'),
      write: ask('drafts:write'),
      onChanged: listen('drafts:changed'),
    },
    personalValues: {
      read: ask('personalValues:read'),
      write: ask('personalValues:write'),
      onChanged: listen('personalValues:changed'),
    },
    localBridge: {
      listShortcuts: ask('localBridge:listShortcuts'),
      removeShortcut: ask('localBridge:removeShortcut'),
      connectPrepared: ask('localBridge:connectPrepared'),
      status: ask('localBridge:status'),
      disconnect: ask('localBridge:disconnect'),
    },
    window: {
      isDocumentWindow: ask('window:is-document-window'),
      setMinSize: ask('window:setMinSize'),
      setSize: ask('window:setSize'),
      getInnerSize: ask('window:getInnerSize'),
    },
    chatWindow: { open: ask('chat-window:open') },
    documentWindow: {
      open: ask('document-window:open'),
      getBootstrap: async () => Object.freeze(await getBootstrap()),
      closeSelf: ask('document-window:close-self'),
    },
    app: {
      getVersion: ask('app:getVersion'),
      quit: ask('app:quit'),
      hasTray: ask('app:hasTray'),
      showNotice: ask('app:showNotice'),
      getLaunchAtLogin: ask('app:getLaunchAtLogin'),
      setLaunchAtLogin: ask('app:setLaunchAtLogin'),
      setTextScale(factor) {
        if (!TEXT_SCALES.includes(factor)) throw new Error('Unsupported text scale.')
        host.setZoom(factor)
      },
      signalReady: note('app:renderer-ready'),
      async notifyChatCompleted(completion) {
        if (/^(Mac|Win)/.test(platform)) await notifyChatCompleted(completion)
      },
      onChatCompletionClick: listen('chat:completion-notification-open'),
    },
    updater: {
      getState: ask('updater:getState'),
      check: ask('updater:check'),
      dismissManualDownload: ask('updater:dismissManualDownload'),
      openManualDownload: ask('updater:openManualDownload'),
      quitAndInstall: ask('updater:quitAndInstall'),
      onState: listen('updater:state'),
    },
    speech: speechBridge(host),
    meetings: meetingsBridge(host),
  }
}
