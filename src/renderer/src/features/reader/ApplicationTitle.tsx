import { Pencil } from 'lucide-react'
import { useRef, useState } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { NameField } from '@renderer/kit/controls/NameField'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'

interface ApplicationTitleProps {
  title: string
  /** Fails when the pin keeps its name. */
  onRename(title: string): Promise<unknown>
}

/** What a person calls a pinned application. */
export function ApplicationTitle({ title, onRename }: ApplicationTitleProps) {
  /** The name that is being changed. The new one shows everywhere at once, also while it may still fail. */
  const [renamed, setRenamed] = useState<string | null>(null)
  const button = useRef<HTMLButtonElement>(null)
  if (renamed !== null)
    return (
      <NameField
        className="reader-rename"
        label={`Rename ${renamed}`}
        name={renamed}
        buttons={{ save: 'Save name', cancel: 'Cancel rename' }}
        failure={formatLoomwellError}
        onSave={onRename}
        onClose={() => setRenamed(null)}
        findName={() => button.current}
      />
    )
  return (
    <>
      <h2 title={title}>{title}</h2>
      <Tooltip text="Rename application">
        <IconButton
          ref={button}
          variant="borderless"
          size="sm"
          aria-label="Rename application"
          onClick={() => setRenamed(title)}
        >
          <Pencil />
        </IconButton>
      </Tooltip>
    </>
  )
}
