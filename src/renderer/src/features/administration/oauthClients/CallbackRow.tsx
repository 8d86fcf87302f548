/*
 * Shows an address in a read-only field with a button that copies it. The result of copying is
 * stored together with the address it was for, and the check mark and failure message are derived
 * from that pair on each render.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { copyText } from '@renderer/kit/lib/copyText'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import './CallbackRow.css'

const CHECK_MARK_MS = 2000

interface CallbackRowProps {
  label: string
  value: string
  /** Where it belongs. */
  hint: string
}

/** The address that an administrator copies to the provider, so that people find back from there. */
export function CallbackRow({ label, value, hint }: CallbackRowProps) {
  const id = useId()
  // Null before anything was copied, and again once the check mark has had its time.
  const [copied, setCopied] = useState<{ value: string; hasFailed: boolean } | null>(null)
  // What was copied before the address changed says nothing of the new one.
  const outcome = copied?.value === value ? copied : null
  const isCopied = outcome?.hasFailed === false

  // Only a success is taken back after two seconds; a failure stays, so that people have time to
  // copy by hand. The cleanup stops the timer when the address changes or the row goes away.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(null), CHECK_MARK_MS)
    return () => clearTimeout(timer)
  }, [isCopied])

  // Both results are handled here, so the button can ignore the promise.
  const copy = () =>
    copyText(value).then(
      () => setCopied({ value, hasFailed: false }),
      () => setCopied({ value, hasFailed: true }),
    )

  // The field selects its whole text on focus, which is the manual way that the failure message
  // asks for.
  return (
    <SettingRow
      label={label}
      htmlFor={id}
      help={
        <>
          <span id={`${id}-hint`}>{hint}</span>
          {outcome?.hasFailed && (
            <span className="callback-failure" role="alert">
              Could not copy. Select the text and copy it manually.
            </span>
          )}
        </>
      }
      hasField
    >
      <input
        id={id}
        className="callback-address"
        aria-describedby={`${id}-hint`}
        title={value}
        readOnly
        value={value}
        onFocus={({ target }) => target.select()}
      />
      <Button aria-label={`Copy ${label}`} onClick={() => void copy()}>
        {isCopied ? <Check /> : <Copy />}
        {isCopied ? 'Copied' : 'Copy'}
      </Button>
    </SettingRow>
  )
}
