import { Folder } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const FilesPage = () => (
  <ComingPage
    icon={Folder}
    title="Spaces"
    promise="Your team’s documents, in spaces and folders, to read, sort and share."
  />
)
