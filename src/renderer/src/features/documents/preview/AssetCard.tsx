import { Download, File } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { useSaving } from '@renderer/kit/lib/useSaving'
import { NOT_SAVED } from '@renderer/services/loomwell/assets/tellNotSaved'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import { saveAsset } from '../download/saveAsset'
import type { PreviewAsset } from './previewNode'

interface AssetCardProps {
  asset: PreviewAsset
  context: ReadContext
}

/** A file that only other programs can show. */
export function AssetCard({ asset, context }: AssetCardProps) {
  const connection = useConnection()
  const { save, isSaving, error } = useSaving({
    failure: (failure) => failureMessage(failure, NOT_SAVED),
  })
  const download = () => connection && save(() => saveAsset(connection.transport, asset, context))

  return (
    <EmptyNote icon={<File aria-hidden="true" />} title={<b>Preview not available</b>}>
      <p>This file type can’t be shown here. Download it to open in another app.</p>
      <Button waiting={isSaving || !connection} onClick={() => void download()}>
        <Download aria-hidden="true" />
        {isSaving ? 'Saving…' : 'Download'}
      </Button>
      {error && <p role="alert">{error}</p>}
    </EmptyNote>
  )
}
