/** What the system shows outside the window. */
export interface SystemNotice {
  title: string
  body: string
  /** Takes the place of an earlier notice with the same tag. */
  tag: string
  onClick(): void
}

export type ShowSystemNotice = (notice: SystemNotice) => void

/** Null where there are no such notices, or the person does not allow them; nobody is asked here. */
export function findSystemNotices(): ShowSystemNotice | null {
  if (!('Notification' in window) || Notification.permission !== 'granted') return null
  return ({ title, onClick, ...options }) => {
    const notice = new Notification(title, options)
    notice.onclick = () => {
      window.focus()
      onClick()
    }
  }
}
