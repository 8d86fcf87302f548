/*
 * Lets a person choose, preview, replace or drop the logo, without saving anything itself. A
 * chosen file passes checks of type and size, then a trial of whether it can be drawn, and the
 * result goes to the parent as a file or as an error text. The parent hands both back as props,
 * which decide what is previewed and what the bin does: it either discards the choice or deletes
 * the saved logo.
 */
import { ImagePlus, Trash2, Upload } from 'lucide-react'
import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { pressable } from '@renderer/kit/controls/pressable'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import { useClient } from '../useClient'
import './LogoRow.css'

/**
 * The accept list of the input filters by file ending and can be bypassed in many file dialogs, so
 * the type is tested again in problemOf.
 */
const TYPES = ['image/png', 'image/svg+xml', 'image/jpeg']
/**
 * 524288 bytes; a file of exactly this size is still accepted.
 */
const MOST_BYTES = 512 * 1024

interface LogoRowProps {
  /** Chosen and not saved yet. */
  file: File | null
  /** A file, or the address of one. */
  saved: File | string | null
  /**
   * An empty text means that there is no problem.
   */
  error: string
  isSaving: boolean
  /** The error says why a file cannot be a logo. */
  onChoose(file: File | null, error: string): void
  /** Takes the saved logo away, for everybody. */
  onRemove(): Promise<unknown>
}

export function LogoRow(props: LogoRowProps) {
  const { file, saved, error, isSaving, onChoose, onRemove } = props
  const { canBeDrawn } = useClient(createAssetClient)
  const [isTrying, setIsTrying] = useState(false)
  // Saving and trying both hold the buttons back, so that no second file is chosen while the first
  // one is still being handled.
  const isBusy = isSaving || isTrying
  const chooser = useRef<HTMLInputElement>(null)
  // The unsaved choice comes before the saved logo, so the preview shows what saving would bring.
  const shown = file ?? saved
  /** Also one that was refused: the bin is for that, not for the logo of everybody. */
  const hasChosen = file !== null || error !== ''
  // The file input is hidden, and the visible buttons open its dialog through this call.
  const openChooser = () => chooser.current?.click()

  async function choose({ target }: ChangeEvent<HTMLInputElement>) {
    // Has to be taken before the value is cleared, because clearing also empties the input's list
    // of files.
    const chosen = target.files?.[0]
    // The same file can be chosen again.
    target.value = ''
    // Without a file the earlier choice and its error stay as they are.
    if (!chosen) return
    let problem = problemOf(chosen)
    // The trial has to decode the picture, so it is spared for files that are already refused by
    // type or size.
    if (!problem) {
      setIsTrying(true)
      // A file that is gone by now harms no window.
      const isDrawable = await canBeDrawn(chosen).catch(() => true)
      setIsTrying(false)
      if (!isDrawable) problem = 'This picture is too complex to show.'
    }
    // A refused file also drops the one chosen before: the parent gets null with the reason, and
    // the preview returns to the saved logo.
    onChoose(problem ? null : chosen, problem)
  }

  return (
    <SettingRow label="Logo" help={error && <FormMessage role="alert">{error}</FormMessage>}>
      <input
        ref={chooser}
        hidden
        type="file"
        accept=".png,.jpg,.jpeg,.svg"
        aria-label="Logo file"
        onChange={(event) => void choose(event)}
      />
      {shown ? (
        <>
          {typeof shown === 'string' ? (
            <img className="logo-preview" src={shown} alt="Logo preview" />
          ) : (
            <FilePreview file={shown} />
          )}
          <IconButton
            variant="borderless"
            aria-label="Replace logo"
            title="Replace logo"
            waiting={isBusy}
            onClick={openChooser}
          >
            <Upload />
          </IconButton>
          {hasChosen ? (
            <IconButton
              variant="borderless"
              aria-label="Remove logo"
              title="Keep the saved logo"
              waiting={isBusy}
              onClick={() => onChoose(null, '')}
            >
              <Trash2 />
            </IconButton>
          ) : (
            <RemovalButton name="logo" isSaving={isSaving} onRemove={onRemove}>
              Everybody sees the logo of Loomwell again. The saved image is deleted.
            </RemovalButton>
          )}
        </>
      ) : (
        <>
          <button
            type="button"
            className="logo-preview logo-preview--none"
            aria-label="Upload an image"
            title="Upload an image"
            onClick={openChooser}
            {...pressable({ waiting: isBusy })}
          >
            <ImagePlus />
          </button>
          <Button waiting={isBusy} onClick={openChooser}>
            Choose Image
          </Button>
        </>
      )}
    </SettingRow>
  )
}

/**
 * The type is tested first, so a PDF of 2 MB is told about its type and not its size. A PNG of 600
 * KB has 614400 bytes and fails the second test.
 */
function problemOf({ size, type }: File): string {
  if (!TYPES.includes(type)) return 'Logo must be a PNG, JPEG, or SVG file.'
  return size > MOST_BYTES ? 'Logo must be 512 KB or smaller.' : ''
}

/** A file of this computer. */
function FilePreview({ file }: { file: File }) {
  const image = useRef<HTMLImageElement>(null)
  // The address is made in an effect and not while drawing, so that each one has a matching
  // release.
  useEffect(() => {
    const url = URL.createObjectURL(file)
    if (image.current) image.current.src = url
    // Runs when another file comes or the preview goes; without it the browser would hold the
    // file's data as long as the document lives.
    return () => URL.revokeObjectURL(url)
  }, [file])
  return <img ref={image} className="logo-preview" alt="Logo preview" />
}
