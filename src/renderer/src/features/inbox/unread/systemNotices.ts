import type { LoomwellBridge, ProgramNotice } from '@shared/bridge'

/** What the system shows outside the window. */
export interface SystemNotice extends ProgramNotice {
  /** Takes the place of an earlier notice with the same tag. */
  tag: string
  onClick(): void
}

export type ShowSystemNotice = (notice: SystemNotice) => void

/** Null where there are no such notices, or the person does not allow them; nobody is asked here. */
export function findSystemNotices(bridge?: LoomwellBridge): ShowSystemNotice | null {
  if (bridge) return (notice) => void showByProgram(bridge, notice)
  return findBrowserNotices()
}

/** In the program's name. Where the desktop has no notices, its browser draws one. */
async function showByProgram({ app }: LoomwellBridge, notice: SystemNotice) {
  const { title, body, onClick } = notice
  if (await app.showNotice({ title, body }).catch(() => false)) onClick()
  else findBrowserNotices()?.(notice)
}

function findBrowserNotices(): ShowSystemNotice | null {
  if (!('Notification' in window) || Notification.permission !== 'granted') return null
  return ({ title, onClick, ...options }) => {
    const notice = new Notification(title, options)
    notice.onclick = () => {
      notice.close()
      window.focus()
      onClick()
    }
  }
}
