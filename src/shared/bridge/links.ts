const PRIVACY_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security'

/** Where people let the program see and type keys on macOS; opened outside it like a web link. */
export const MACOS_PRIVACY_PANES = {
  accessibility: `${PRIVACY_SETTINGS}?Privacy_Accessibility`,
  inputMonitoring: `${PRIVACY_SETTINGS}?Privacy_ListenEvent`,
}
