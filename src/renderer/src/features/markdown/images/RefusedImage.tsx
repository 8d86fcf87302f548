import { NotShown } from '@renderer/kit/controls/NotShown'
import { useFileSaving } from '@renderer/services/loomwell/assets/useFileSaving'

/** Stands in place of a drawing that no page can show. */
export function RefusedImage({ file, name }: { file: Blob; name: string }) {
  const save = useFileSaving()
  return <NotShown what="This picture" onSave={() => save(file, `${name || 'Picture'}.svg`)} />
}
