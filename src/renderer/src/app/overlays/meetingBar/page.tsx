/*
 * Starts the meeting overlay: sets up the theme, then renders the app, even without the bridge,
 * which costs only a warning.
 */
import { createRoot } from 'react-dom/client'
import '@renderer/kit/styles/index.css'
import { followTheme } from '../followTheme'
import { MeetingOverlayApp } from './MeetingOverlayApp'

followTheme()
if (!window.meetingOverlay) {
  console.warn('[meeting-overlay] window.meetingOverlay not found — running without IPC')
}
const root = document.getElementById('app')
if (root) createRoot(root).render(<MeetingOverlayApp />)
