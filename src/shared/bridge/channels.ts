import type { JsonRecord } from '../json/records'
import type { DraftChange, DraftOwner } from './drafts'
import type {
  ChatCompletion,
  ChatCompletionClick,
  EventFrame,
  ReturningClaim,
  UploadProgressEvent,
} from './events'
import type {
  ConnectPreparedRequest,
  ConnectPreparedResult,
  LocalBridgeConnectionStatus,
  SavedFolder,
} from './localFolders'
import type {
  ActiveRecordingState,
  ListedRecording,
  MeetingOverlayState,
  MeetingSettings,
  RecordingServerInfo,
  RecordingStateEvent,
  RecordingSummaryState,
} from './meetings'
import type { PersonalValue } from './personalValues'
import type {
  ActiveSession,
  AddedInstance,
  AddInstanceRequest,
  DeploymentBranding,
  PublicRoster,
} from './roster'
import type {
  ConversationSpeechAction,
  ConversationSpeechEvent,
  DictationOverlayState,
  HotkeyConfig,
  InputPermissions,
  SpeechInputDevice,
  SpeechModel,
} from './speech'
import type { InstallResult, UpdaterState } from './updates'
import type { ProgramNotice, WindowBootstrap, WindowSize } from './windows'

/** A named command with its arguments; commands that act for a user carry their `accessToken`. */
interface InvokeEnvelope {
  command: string
  args?: JsonRecord | null
}

/** The one-key record that stands for a failed deployment request; its value is JSON text. */
export const LW_ERROR_MARKER = '__LWE__'
export type ErrorEnvelope = { [LW_ERROR_MARKER]: string }

/** Requests of a window that the main process answers. */
export interface BridgeRequests {
  'loomwell:invoke': (envelope: InvokeEnvelope) => unknown

  // Deployments
  'instances:list': () => PublicRoster
  'instances:getActiveSession': () => ActiveSession
  'instances:getBranding': (baseUrl: string) => DeploymentBranding
  'instances:refreshBranding': () => void
  'instances:add': (request: AddInstanceRequest) => AddedInstance
  'instances:switch': (instanceId: string) => void
  'instances:signOut': (instanceId: string) => void
  'instances:retrySession': (instanceId: string) => void

  // Windows
  'document-window:get-bootstrap': () => WindowBootstrap
  'document-window:close-self': () => void
  'document-window:open': (path: string) => void
  'chat-window:open': (conversationId: string) => void
  'window:is-document-window': () => boolean
  'window:setMinSize': (size: WindowSize) => void
  'window:setSize': (size: WindowSize) => void
  'window:getInnerSize': () => WindowSize

  // What people have begun to write
  'drafts:read': (owner: DraftOwner) => Record<string, string>
  'drafts:write': (change: DraftChange) => void

  // What pages note of somebody's work
  'personalValues:read': () => Record<string, string>
  'personalValues:write': (change: PersonalValue) => void

  // Local folders
  'localBridge:listShortcuts': () => SavedFolder[]
  'localBridge:removeShortcut': (shortcutId: string) => void
  'localBridge:connectPrepared': (request: ConnectPreparedRequest) => ConnectPreparedResult | null
  'localBridge:status': (conversationId: string) => LocalBridgeConnectionStatus | null
  'localBridge:disconnect': (conversationId: string) => void

  // Application, updates, links
  'app:getVersion': () => string
  'app:relaunch': () => void
  'app:quit': () => void
  /** Without a tray icon nothing else ends the program once its windows are closed. */
  'app:hasTray': () => boolean
  /** Resolves once the person clicks on it, or with false if the desktop shows no notices. */
  'app:showNotice': (notice: ProgramNotice) => boolean
  'app:getLaunchAtLogin': () => boolean
  'app:setLaunchAtLogin': (open: boolean) => void
  'updater:getState': () => UpdaterState
  'updater:check': () => void
  'updater:dismissManualDownload': () => void
  'updater:openManualDownload': () => void
  'updater:quitAndInstall': () => InstallResult
  'shell:openExternal': (url: string) => void
  'chat:completion-notification': (completion: ChatCompletion) => void

  // Speech
  'speech:conversation-register': (generation: string | null) => void
  'speech:conversation-action': (
    action: ConversationSpeechAction,
    sessionId: string,
  ) => { text: string } | void
  'speech:listInputDevices': () => { devices: SpeechInputDevice[] }
  'speech:listModels': () => { models: SpeechModel[] }
  'speech:downloadModel': (modelId: string) => unknown
  'speech:deleteModel': (modelId: string) => unknown
  'speech:setSelectedModel': (modelId: string) => unknown
  'speech:setMeetingModel': (modelId: string) => unknown
  /** Null stands for whatever the system uses. */
  'speech:setInputDevice': (deviceId: string | null) => unknown
  'speech:getState': () => unknown
  'speech:startRecording': () => void
  'speech:stopRecording': () => { text: string }
  'speech:cancel': () => void
  'speech:preload': () => unknown
  'speech:setHotkeyConfig': (config: HotkeyConfig) => void
  /** `isRemembered`: nobody has switched it, a page only starts with what it has stored. */
  'speech:setDictationEnabled': (enabled: boolean, isRemembered?: boolean) => void
  'speech:checkInputPermissions': () => InputPermissions

  // Meetings
  /** Lets a person choose a sound file; resolves with the new recording's id once it is transcribed. */
  'meetings:import-audio': () => string | null
  'meetings:has-file': (recordingId: string) => boolean
  'meetings:reveal-file': (recordingId: string) => boolean
  /** The newest first. */
  'meetings:list': () => ListedRecording[]
  'meetings:get-active': () => ActiveRecordingState | null
  'meetings:read-transcript': (recordingId: string) => string
  'meetings:rename': (recordingId: string, title: string) => void
  'meetings:read-summary': (recordingId: string) => string | null
  'meetings:read-action-points': (recordingId: string) => string | null
  /** Returns the new action points. */
  'meetings:set-action-point-checked': (
    recordingId: string,
    index: number,
    checked: boolean,
  ) => string
  'meetings:get-summary-state': (recordingId: string) => RecordingSummaryState
  'meetings:retry-summary': (recordingId: string) => void
  'meetings:delete': (recordingId: string) => void
  'meetings:start': () => void
  'meetings:stop': () => void
  'meetings:retranscribe': (recordingId: string) => void
  'meetings:get-settings': () => MeetingSettings
  'meetings:set-settings': (changes: Partial<MeetingSettings>) => void
  'meetings:open-system-audio-settings': () => void
  'meetings:get-audio-server': () => RecordingServerInfo
  'meetings:retry-mic': (recordingId: string) => void
  'meetings:overlay-interaction': () => void
  'meetings:open-summary': (recordingId: string) => void
  'meetings:dismiss-prompt': () => void
}

/** Messages of a window that bring nothing but themselves, and get no answer. */
export type BridgeNoteChannel =
  /** The page has painted and listens. */
  'app:renderer-ready' | 'meeting-overlay:level-received'

/** Events that the main process pushes to windows, with their payloads. */
export interface BridgeEvents {
  'instances:changed': [PublicRoster]
  'events:frame': [EventFrame]
  /** Somebody writes in another window. */
  'drafts:changed': [DraftChange]
  'personalValues:changed': [PersonalValue]
  /** The window had stopped answering. */
  'window:begun-anew': []
  'upload:progress': [UploadProgressEvent]
  'updater:state': [UpdaterState]
  'integrations:claim': [ReturningClaim]
  'chat:completion-notification-open': [ChatCompletionClick]
  'meetings:open-summary': [{ recordingId: string }]
  'navigate:dictation-settings': []
  'speech:dictation-enabled': [boolean]
  'speech:conversation': [ConversationSpeechEvent]
  'speech:text': [{ text: string }]
  'speech:recording-state': [{ status: string }]
  'speech:download-progress': [JsonRecord]
  'meetings:recording-state': [RecordingStateEvent]
  'meetings:recordings-changed': []
  'overlay:level': [number]
  'overlay:state': [DictationOverlayState]
  'meeting-overlay:level': [number]
  'meeting-overlay:state': [MeetingOverlayState]
}

export type BridgeRequestChannel = keyof BridgeRequests
export type BridgeEventChannel = keyof BridgeEvents
