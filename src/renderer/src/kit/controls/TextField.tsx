/*
 * Draws labelled form fields, of one line or of several. Both take the same path: `useFieldIds`
 * works out the id and what follows from it, the native element gets these as attributes, and
 * `FieldFrame` puts the matching ids on the label, the hint and the error. Other props pass
 * through to the native element.
 */
import { type ComponentProps, type ReactNode, useId, useLayoutEffect } from 'react'
import { growField } from '../lib/growField'
import { useKeptCaret } from '../lib/useKeptCaret'
import { classNames } from './classNames'
import { FormMessage } from './FormMessage'
import './TextField.css'

/** Without it the browser takes years of six digits, and so the hour that somebody types next. */
const LAST_MOMENT = '9999-12-31T23:59'

interface FieldProps {
  label: string
  /** Keeps the label for assistive technology only. */
  hideLabel?: boolean
  hint?: ReactNode
  /**
   * An empty text counts as no error.
   */
  error?: string
  /** `lg` where the form is the page. */
  fieldSize?: 'md' | 'lg'
}

export function TextField({
  label,
  hideLabel,
  hint,
  error,
  fieldSize = 'md',
  className,
  type = 'text',
  ...attributes
}: FieldProps & ComponentProps<'input'>) {
  // Its attributes are spread after the caller's, which loses nothing: the caller's id and ARIA
  // values have already gone into them.
  const field = useFieldIds(attributes, Boolean(hint), Boolean(error))
  const caret = useKeptCaret(attributes.value)
  return (
    <FieldFrame {...{ label, hideLabel, hint, error, className, field }}>
      <input
        max={type === 'datetime-local' ? LAST_MOMENT : undefined}
        {...caret}
        {...attributes}
        {...field.attributes}
        type={type}
        className={`text-input text-input--${fieldSize}`}
      />
    </FieldFrame>
  )
}

export function TextArea({
  label,
  hideLabel,
  hint,
  error,
  fieldSize = 'md',
  className,
  ...attributes
}: FieldProps & ComponentProps<'textarea'>) {
  const field = useFieldIds(attributes, Boolean(hint), Boolean(error))
  const caret = useKeptCaret(attributes.value)
  // Without a dependency list this runs after each render, so it also follows text that the caller
  // sets, and it does so before the browser paints.
  useLayoutEffect(() => growField(document.getElementById(field.attributes.id)))
  return (
    <FieldFrame {...{ label, hideLabel, hint, error, className, field }}>
      <textarea
        {...caret}
        {...attributes}
        {...field.attributes}
        className={`text-input text-input--area text-input--${fieldSize}`}
      />
    </FieldFrame>
  )
}

type FieldIds = ReturnType<typeof useFieldIds>

function useFieldIds(
  given: {
    id?: string
    'aria-describedby'?: string
    'aria-invalid'?: ComponentProps<'input'>['aria-invalid']
  },
  hasHint: boolean,
  hasError: boolean,
) {
  const generated = useId()
  // An id from the caller wins. The hint and error ids are built on it, so it must be unique in
  // the document.
  const id = given.id ?? generated
  const hintId = `${id}-hint`
  const errorId = `${id}-error`
  // With the id `x`, a hint and no error this gives `x-hint`, after any description the caller
  // named. The flags keep it from pointing at an element that is not drawn.
  const describedBy = classNames(given['aria-describedby'], hasHint && hintId, hasError && errorId)
  // Undefined leaves an attribute out. A caller's `aria-invalid` of false stands even beside an
  // error, because `??` gives way just to null and undefined.
  return {
    hintId,
    errorId,
    attributes: {
      id,
      'aria-describedby': describedBy || undefined,
      'aria-invalid': given['aria-invalid'] ?? (hasError || undefined),
    },
  }
}

/**
 * `field` must come from the same `useFieldIds` call as the attributes of the element in
 * `children`, or the label and the descriptions lose their target.
 */
function FieldFrame({
  label,
  hideLabel,
  hint,
  error,
  className,
  field,
  children,
}: FieldProps & { className?: string; field: FieldIds; children: ReactNode }) {
  return (
    <div className={classNames('field', className)}>
      <label
        className={hideLabel ? 'visually-hidden' : 'field-label'}
        htmlFor={field.attributes.id}
      >
        {label}
      </label>
      {children}
      {hint && (
        <div className="field-hint" id={field.hintId}>
          {hint}
        </div>
      )}
      {error && <FormMessage id={field.errorId}>{error}</FormMessage>}
    </div>
  )
}
