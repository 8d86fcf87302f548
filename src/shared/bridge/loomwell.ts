import type { JsonRecord } from '../json/records'
import type { CommandName } from '../loomwellProtocol/commands'
import type { BridgeEvents, BridgeRequestChannel, BridgeRequests } from './channels'

/** Ends one subscription; calling it again does nothing more. */
export type Unsubscribe = () => void

/** The page's side of a request: the same arguments, the answer as a promise. */
export type Ask<Channel extends BridgeRequestChannel> = (
  ...args: Parameters<BridgeRequests[Channel]>
) => Promise<Awaited<ReturnType<BridgeRequests[Channel]>>>

/** The page's side of an event: a listener for its payload. */
export type Listen<Channel extends keyof BridgeEvents> = (
  listener: (...payload: BridgeEvents[Channel]) => void,
) => Unsubscribe

/** What a window of the program can ask of the main process. Absent in the web build. */
export interface LoomwellBridge {
  invoke(command: CommandName, args?: JsonRecord): Promise<unknown>
  /** The path of a picked or dropped file; fails when there is no file on disk behind it. */
  getPathForFile(file: unknown): Promise<string>
  openExternal: Ask<'shell:openExternal'>
  relaunch: Ask<'app:relaunch'>
  on<Channel extends keyof BridgeEvents>(
    channel: Channel,
    listener: (...payload: BridgeEvents[Channel]) => void,
  ): Unsubscribe

  instances: {
    list: Ask<'instances:list'>
    add: Ask<'instances:add'>
    switch: Ask<'instances:switch'>
    signOut: Ask<'instances:signOut'>
    retrySession: Ask<'instances:retrySession'>
    getActiveSession: Ask<'instances:getActiveSession'>
    getBranding: Ask<'instances:getBranding'>
    refreshBranding: Ask<'instances:refreshBranding'>
    onChanged: Listen<'instances:changed'>
  }
  events: { onFrame: Listen<'events:frame'> }
  drafts: {
    read: Ask<'drafts:read'>
    write: Ask<'drafts:write'>
    onChanged: Listen<'drafts:changed'>
  }
  personalValues: {
    read: Ask<'personalValues:read'>
    write: Ask<'personalValues:write'>
    onChanged: Listen<'personalValues:changed'>
  }
  localBridge: {
    listShortcuts: Ask<'localBridge:listShortcuts'>
    removeShortcut: Ask<'localBridge:removeShortcut'>
    connectPrepared: Ask<'localBridge:connectPrepared'>
    status: Ask<'localBridge:status'>
    disconnect: Ask<'localBridge:disconnect'>
  }
  window: {
    isDocumentWindow: Ask<'window:is-document-window'>
    setMinSize: Ask<'window:setMinSize'>
    setSize: Ask<'window:setSize'>
    getInnerSize: Ask<'window:getInnerSize'>
  }
  chatWindow: { open: Ask<'chat-window:open'> }
  documentWindow: {
    open: Ask<'document-window:open'>
    getBootstrap: Ask<'document-window:get-bootstrap'>
    closeSelf: Ask<'document-window:close-self'>
  }
  app: {
    getVersion: Ask<'app:getVersion'>
    quit: Ask<'app:quit'>
    hasTray: Ask<'app:hasTray'>
    showNotice: Ask<'app:showNotice'>
    getLaunchAtLogin: Ask<'app:getLaunchAtLogin'>
    setLaunchAtLogin: Ask<'app:setLaunchAtLogin'>
    /** One of the three text sizes: 1, 1.125, 1.25. */
    setTextScale(factor: number): void
    signalReady(): void
    notifyChatCompleted: Ask<'chat:completion-notification'>
    onChatCompletionClick: Listen<'chat:completion-notification-open'>
  }
  updater: {
    getState: Ask<'updater:getState'>
    check: Ask<'updater:check'>
    dismissManualDownload: Ask<'updater:dismissManualDownload'>
    openManualDownload: Ask<'updater:openManualDownload'>
    quitAndInstall: Ask<'updater:quitAndInstall'>
    onState: Listen<'updater:state'>
  }
  speech: {
    registerConversation: Ask<'speech:conversation-register'>
    conversationAction: Ask<'speech:conversation-action'>
    listInputDevices: Ask<'speech:listInputDevices'>
    listModels: Ask<'speech:listModels'>
    downloadModel: Ask<'speech:downloadModel'>
    deleteModel: Ask<'speech:deleteModel'>
    setSelectedModel: Ask<'speech:setSelectedModel'>
    setMeetingModel: Ask<'speech:setMeetingModel'>
    setInputDevice: Ask<'speech:setInputDevice'>
    getState: Ask<'speech:getState'>
    startRecording: Ask<'speech:startRecording'>
    stopRecording: Ask<'speech:stopRecording'>
    cancel: Ask<'speech:cancel'>
    preload: Ask<'speech:preload'>
    setHotkeyConfig: Ask<'speech:setHotkeyConfig'>
    setDictationEnabled: Ask<'speech:setDictationEnabled'>
    checkInputPermissions: Ask<'speech:checkInputPermissions'>
    /** Listens on the channel "speech:" followed by the event's name. */
    onEvent(name: string, listener: (payload: unknown) => void): Unsubscribe
  }
  meetings: {
    importAudio: Ask<'meetings:import-audio'>
    hasFile: Ask<'meetings:has-file'>
    revealFile: Ask<'meetings:reveal-file'>
    list: Ask<'meetings:list'>
    getActive: Ask<'meetings:get-active'>
    readTranscript: Ask<'meetings:read-transcript'>
    rename: Ask<'meetings:rename'>
    readSummary: Ask<'meetings:read-summary'>
    readActionPoints: Ask<'meetings:read-action-points'>
    setActionPointChecked: Ask<'meetings:set-action-point-checked'>
    getSummaryState: Ask<'meetings:get-summary-state'>
    retrySummary: Ask<'meetings:retry-summary'>
    delete: Ask<'meetings:delete'>
    start: Ask<'meetings:start'>
    stop: Ask<'meetings:stop'>
    retranscribe: Ask<'meetings:retranscribe'>
    getSettings: Ask<'meetings:get-settings'>
    setSettings: Ask<'meetings:set-settings'>
    openSystemAudioSettings: Ask<'meetings:open-system-audio-settings'>
    onRecordingState: Listen<'meetings:recording-state'>
    onRecordingsChanged: Listen<'meetings:recordings-changed'>
    getAudioServer: Ask<'meetings:get-audio-server'>
  }
}

/** The dictation pill's own bridge. */
export interface OverlayBridge {
  onLevel: Listen<'overlay:level'>
  onState: Listen<'overlay:state'>
}

/** The meeting bar's own bridge. */
export interface MeetingOverlayBridge {
  onState: Listen<'meeting-overlay:state'>
  onLevel: Listen<'meeting-overlay:level'>
  retryMic: Ask<'meetings:retry-mic'>
  noteInteraction: Ask<'meetings:overlay-interaction'>
  start: Ask<'meetings:start'>
  stop: Ask<'meetings:stop'>
  openSummary: Ask<'meetings:open-summary'>
  dismiss: Ask<'meetings:dismiss-prompt'>
}
