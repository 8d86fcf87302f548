import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { growField } from '../lib/growField'
import { classNames } from './classNames'
import './ComposerBox.css'
import { pressable, type Pressable } from './pressable'

/** The frame of a field for messages: a text area first, then `composer-actions` with what goes with it. */
export function ComposerBox(attributes: ComponentProps<'div'>) {
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => growField(box.current?.querySelector('textarea')))
  return <div {...attributes} ref={box} className="composer-box" />
}

/** What went wrong with the message, within its frame. */
export const ComposerAlert = ({ children }: { children: string }) => (
  <p role="alert" className="composer-alert">
    {children}
  </p>
)

interface RoundButtonProps
  extends
    Pressable,
    Omit<ComponentProps<'button'>, 'type' | 'className' | 'aria-label' | keyof Pressable> {
  label: string
  isStop?: boolean
}

/** Sends the message, or stops the answer. */
export const RoundButton = ({
  label,
  isStop = false,
  title = label,
  disabled,
  waiting,
  ...attributes
}: RoundButtonProps) => (
  <button
    {...attributes}
    type="button"
    className={classNames('round-button', isStop && 'round-button--stop')}
    aria-label={label}
    title={title}
    {...pressable({ disabled, waiting })}
  />
)
