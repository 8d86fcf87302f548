/** The window hears this event when somebody has changed what happens with meetings. */
export const MEETING_SETTINGS_CHANGED = 'loomwell:meeting-settings-changed'
