import { CircleAlert, CircleCheck } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { Spinner } from '@renderer/kit/controls/Spinner'

export interface Notice {
  /** "progress": it goes on elsewhere, for instance in the browser. */
  kind: 'success' | 'error' | 'progress'
  message: string
}

const ICONS = { success: <CircleCheck />, error: <CircleAlert />, progress: <Spinner /> }

/** The outcome of the last action: always in the same place, whatever has been scrolled. */
export function SettingsNotice({ notice }: { notice: Notice | null }) {
  const place = useRef<HTMLDivElement>(null)
  // A long one would cover the very controls that it speaks of: the page can be scrolled out from under it.
  useLayoutEffect(() => {
    const element = place.current
    const page = element?.closest<HTMLElement>('.settings-panel')
    if (!notice || !element || !page) return
    const resized = new ResizeObserver(() =>
      page.style.setProperty('--notice-height', `${element.offsetHeight}px`),
    )
    resized.observe(element)
    return () => {
      resized.disconnect()
      page.style.removeProperty('--notice-height')
    }
  }, [notice])
  return (
    <div ref={place} className="settings-notice-place" role="status">
      {notice && (
        <p className={classNames('settings-notice', `settings-notice--${notice.kind}`)}>
          {ICONS[notice.kind]}
          {notice.message}
        </p>
      )}
    </div>
  )
}
