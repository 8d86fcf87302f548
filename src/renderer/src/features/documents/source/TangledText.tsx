import { RawSourceView } from '../preview/RawSourceView'
import './TextSource.css'

/** A text whose formatting would take too long to draw. */
export const TangledText = ({ text }: { text: string }) => (
  <>
    <p className="plain-text-notice">
      The formatting of this document is too complex to show, so you see its text as it is stored.
    </p>
    <RawSourceView contents={text} label="Markdown source" />
  </>
)
