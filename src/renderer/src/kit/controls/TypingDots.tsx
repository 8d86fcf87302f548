import './TypingDots.css'

/** Somebody answers, or works on it. */
export const TypingDots = () => (
  <span className="typing-dots" aria-hidden="true">
    <i />
    <i />
    <i />
  </span>
)
