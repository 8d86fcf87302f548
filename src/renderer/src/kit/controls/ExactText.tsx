import { Fragment } from 'react'
import './ExactText.css'

/** What joins letters and turns a sign into an emoji: drawn as nothing where it has neither before it. */
const STRAY_JOINER = String.raw`(?<![^\0-\x7f\u200c\u200d])[\u200c\u200d]`
const STRAY_VARIANT = String.raw`(?<![\d#*]|[^\0-\x7f\ufe0e\ufe0f])[\ufe0e\ufe0f]`
/** Everything else that is drawn as nothing, or turns the order of the text around it. */
const UNSEEN = String.raw`(?![\t\n\u200c\u200d\ufe0e\ufe0f]|\r\n)[\p{DI}\p{Bidi_C}\p{Cc}\u2028\u2029\ufff9-\ufffb]`
/** In a name also what looks like a space and is none, and spaces that nobody sees at its ends. */
const BLANKS = String.raw`[^\S ]|^ | $`
/** And what looks like a slash, a dot or the Latin letters beside it. */
const LIKE_LATIN = String.raw`[\p{sc=Cyrillic}ΑΒΕΖΗΙΚΜΝΟΡΤΥΧονυ]`
const LOOK_ALIKES = String.raw`[\u2024\u2044\u2215\u29f8\uff0e\uff0f]|(?<=\p{sc=Latin})${LIKE_LATIN}|${LIKE_LATIN}(?=\p{sc=Latin})`

/** What pushes the rest of a text out of view. */
const EMPTY_LINES = String.raw`(?<=^|\n)(?:[^\S\n]*\n){3,}`
const LONG_BLANK = String.raw`(?:(?:[^\S \t\n\r]|\u2800)[ \t]*){8,}`

const IN_TEXT = new RegExp(
  `(${EMPTY_LINES}|${LONG_BLANK}|${STRAY_JOINER}|${STRAY_VARIANT}|${UNSEEN})`,
  'u',
)
const IN_NAME = new RegExp(
  `(${STRAY_JOINER}|${STRAY_VARIANT}|${UNSEEN}|${BLANKS}|${LOOK_ALIKES})`,
  'u',
)

const HAS_SHAPE = /[\p{L}\p{P}\p{S}]/u

/** Says what stands in a text without being seen. */
function describeUnseen(part: string): string {
  if (part.endsWith('\n')) return `${part.split('\n').length - 1} empty lines`
  if (/^[\s\u2800]{2}/.test(part)) return `${part.length} blanks`
  return `U+${(part.codePointAt(0) ?? 0).toString(16).toUpperCase().padStart(4, '0')}`
}

interface ExactTextProps {
  text: string
  /** A path or another name, which must not be taken for one that looks the same. */
  isName?: boolean
}

/** A browser is busy for minutes with a hundred thousand. */
const MAX_MARKS = 2000

const describePart = (part: string, index: number) =>
  index % 2 === 1
    ? `[${describeUnseen(part)}]${HAS_SHAPE.test(part) ? part : ''}${part.endsWith('\n') ? '\n' : ''}`
    : part

/** A text whose every character can be told: none may make it look like another one. */
export function ExactText({ text, isName = false }: ExactTextProps) {
  const parts = text.split(isName ? IN_NAME : IN_TEXT)
  if (parts.length > 2 * MAX_MARKS) return parts.map(describePart).join('')
  return parts.map((part, index) =>
    index % 2 === 1 ? (
      <Fragment key={index}>
        <span className="unseen-character" data-code={describeUnseen(part)}>
          {HAS_SHAPE.test(part) && part}
        </span>
        {part.endsWith('\n') && '\n'}
      </Fragment>
    ) : (
      <Fragment key={index}>{part}</Fragment>
    ),
  )
}

/** A path whose folder is quieter than its name. */
export function PathText({ path }: { path: string }) {
  const nameStart = path.lastIndexOf('/') + 1
  return (
    <span className="exact-path" translate="no">
      <ExactText isName text={path.slice(0, nameStart)} />
      <span className="path-name">
        <ExactText isName text={path.slice(nameStart)} />
      </span>
    </span>
  )
}
