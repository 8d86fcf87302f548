import type { PageHost } from '@loomwell/desktop-host/page'
import type { LoomwellBridge } from '@shared/bridge'
import { createForwarders } from './forwarders'

export function speechBridge(host: PageHost): LoomwellBridge['speech'] {
  const { ask } = createForwarders(host)
  return {
    registerConversation: ask('speech:conversation-register'),
    conversationAction: ask('speech:conversation-action'),
    listInputDevices: ask('speech:listInputDevices'),
    listModels: ask('speech:listModels'),
    downloadModel: ask('speech:downloadModel'),
    deleteModel: ask('speech:deleteModel'),
    setSelectedModel: ask('speech:setSelectedModel'),
    setMeetingModel: ask('speech:setMeetingModel'),
    setInputDevice: ask('speech:setInputDevice'),
    getState: ask('speech:getState'),
    startRecording: ask('speech:startRecording'),
    stopRecording: ask('speech:stopRecording'),
    cancel: ask('speech:cancel'),
    preload: ask('speech:preload'),
    setHotkeyConfig: ask('speech:setHotkeyConfig'),
    setDictationEnabled: ask('speech:setDictationEnabled'),
    checkInputPermissions: ask('speech:checkInputPermissions'),
    onEvent: (name, listener) => host.on(`speech:${name}`, listener),
  }
}

export function meetingsBridge(host: PageHost): LoomwellBridge['meetings'] {
  const { ask, listen } = createForwarders(host)
  return {
    importAudio: ask('meetings:import-audio'),
    hasFile: ask('meetings:has-file'),
    revealFile: ask('meetings:reveal-file'),
    list: ask('meetings:list'),
    getActive: ask('meetings:get-active'),
    readTranscript: ask('meetings:read-transcript'),
    rename: ask('meetings:rename'),
    readSummary: ask('meetings:read-summary'),
    readActionPoints: ask('meetings:read-action-points'),
    setActionPointChecked: ask('meetings:set-action-point-checked'),
    getSummaryState: ask('meetings:get-summary-state'),
    retrySummary: ask('meetings:retry-summary'),
    delete: ask('meetings:delete'),
    start: ask('meetings:start'),
    stop: ask('meetings:stop'),
    retranscribe: ask('meetings:retranscribe'),
    getSettings: ask('meetings:get-settings'),
    setSettings: ask('meetings:set-settings'),
    openSystemAudioSettings: ask('meetings:open-system-audio-settings'),
    onRecordingState: listen('meetings:recording-state'),
    onRecordingsChanged: listen('meetings:recordings-changed'),
    getAudioServer: ask('meetings:get-audio-server'),
  }
}
