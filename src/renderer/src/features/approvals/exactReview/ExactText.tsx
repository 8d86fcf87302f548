import { Fragment } from 'react'

/**
 * Characters that are drawn as nothing, or turn the order of the text around them. Joiners belong to many
 * scripts and to emoji, but not behind a Latin letter.
 */
const UNSEEN =
  /((?<![^\0-\x7f])[\u200c\u200d]|[\u00ad\u061c\u115f\u1160\u180e\u200b\u200e\u200f\u202a-\u202e\u2060-\u206f\u3164\ufeff\uffa0])/

/** A text whose every character can be seen: none may make it look like another one. */
export const ExactText = ({ text }: { text: string }) =>
  text
    .split(UNSEEN)
    .map((part, index) =>
      index % 2 === 1 ? (
        <span
          key={index}
          className="unseen-character"
          data-code={`U+${part.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`}
        />
      ) : (
        <Fragment key={index}>{part}</Fragment>
      ),
    )

/** A path whose folder is quieter than its name. */
export function PathText({ path }: { path: string }) {
  const nameStart = path.lastIndexOf('/') + 1
  return (
    <>
      <ExactText text={path.slice(0, nameStart)} />
      <span className="path-name">
        <ExactText text={path.slice(nameStart)} />
      </span>
    </>
  )
}
