/*
 * Frames the library in a modal dialog and loads what the dialog holds through a dynamic import.
 * LibraryContent is imported statically only as a type, since a plain import would pull the whole
 * content in with the frame.
 */
import { BookOpen } from 'lucide-react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import './BlueprintLibrary.css'
import type { LibraryContentProps } from './LibraryContent'

const LibraryContent = lazyPage(async () => (await import('./LibraryContent')).LibraryContent)

/** Where people find ready-made skills, look through them, and install them. */
export const BlueprintLibrary = (props: LibraryContentProps) => (
  <AppModal
    ariaLabel="Blueprint library"
    className="blueprint-library"
    title="Blueprints"
    icon={<BookOpen />}
    closeLabel="Close Blueprint library"
    onClose={props.onClose}
  >
    <LibraryContent {...props} />
  </AppModal>
)
