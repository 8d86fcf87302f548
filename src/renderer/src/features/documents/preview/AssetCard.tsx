import { Download, File } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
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
  const [isSaving, setIsSaving] = useState(false)
  const [error, setError] = useState('')

  async function download() {
    if (!connection) return
    setIsSaving(true)
    setError('')
    try {
      await saveAsset(connection.transport, asset, context)
    } catch (failure) {
      console.error('Failed to save file asset', failure)
      setError(failureMessage(failure, 'Couldn’t save the file. Please try again.'))
    } finally {
      setIsSaving(false)
    }
  }

  return (
    <EmptyNote icon={<File aria-hidden="true" />} title={<b>Preview not available</b>}>
      <p>This file type can’t be shown here. Download it to open in another app.</p>
      <Button disabled={isSaving || !connection} onClick={() => void download()}>
        <Download aria-hidden="true" />
        {isSaving ? 'Saving…' : 'Download'}
      </Button>
      {error && <p role="alert">{error}</p>}
    </EmptyNote>
  )
}
