import { Upload } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const FileDropPage = () => (
  <ComingPage
    icon={Upload}
    title="File drop"
    promise="A place to hand over many files at once and have them put where they belong."
  />
)
