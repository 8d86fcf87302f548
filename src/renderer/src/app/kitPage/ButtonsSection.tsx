/*
 * Draws the kit's buttons in rows, one row for each variant, so that their states can be compared
 * side by side. The lists at the top drive the rows, and the wide sign-in buttons and the copy
 * button follow from fixed markup. The buttons written out here have no click handlers, so
 * pressing them changes nothing on the page.
 */
import { Ellipsis, Pencil, Plus, Trash2 } from 'lucide-react'
import { Button, type ButtonSize, type ButtonVariant } from '@renderer/kit/controls/Button'
import { CopyButton } from '@renderer/kit/controls/CopyButton'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { LoadingLabel } from '@renderer/kit/controls/LoadingLabel'
import { KitRow, KitSection } from './KitSection'

/**
 * The type rejects a name that `ButtonVariant` lacks, but does not notice one missing from this
 * list: a new variant has to be added by hand. Nine variants with four buttons each make 36.
 */
const VARIANTS: ButtonVariant[] = [
  'primary',
  'neutral',
  'secondary',
  'ghost',
  'danger',
  'affirmative',
  'dangerOutline',
  'link',
  'plain',
]
const SIZES: ButtonSize[] = ['xs', 'sm', 'md', 'lg']
/**
 * `as const` keeps the exact names. As plain strings they would no longer fit a prop that takes
 * only certain variants.
 */
const ICON_VARIANTS = ['default', 'danger', 'borderless'] as const
/**
 * Three named sizes and one number, so both ways of giving a size are on show.
 */
const ICON_SIZES = ['xs', 'sm', 'md', 36] as const

/**
 * `disabled` is given a sentence here, not just true, so each blocked button carries its reason.
 * `loading` keeps the button's own caption, while the `waiting` button is handed a `LoadingLabel`
 * as its content.
 */
export function ButtonsSection() {
  return (
    <KitSection title="Buttons">
      {VARIANTS.map((variant) => (
        <KitRow key={variant} label={variant}>
          <Button variant={variant}>Compare</Button>
          <Button variant={variant}>
            <Plus /> New chat
          </Button>
          <Button variant={variant} loading>
            Saving
          </Button>
          <Button variant={variant} disabled="Choose two versions first.">
            Compare
          </Button>
        </KitRow>
      ))}
      <KitRow label="sizes">
        {SIZES.map((size) => (
          <Button key={size} size={size}>
            <Pencil /> {size}
          </Button>
        ))}
      </KitRow>
      <Button variant="primary" size="lg" block>
        Sign in with email
      </Button>
      <Button variant="primary" size="lg" block waiting>
        <LoadingLabel label="Signing in" />
      </Button>
      <Button size="lg" block>
        Continue with Google
      </Button>
      {ICON_VARIANTS.map((variant) => (
        <KitRow key={variant} label={variant}>
          {ICON_SIZES.map((size) => (
            <IconButton key={size} variant={variant} size={size} aria-label="More" title="More">
              {variant === 'danger' ? <Trash2 /> : <Ellipsis />}
            </IconButton>
          ))}
          <IconButton variant={variant} aria-label="Chosen" aria-pressed>
            <Pencil />
          </IconButton>
          <IconButton
            variant={variant}
            aria-label="Rename"
            disabled="Only its owner can rename it."
          >
            <Pencil />
          </IconButton>
        </KitRow>
      ))}
      <KitRow label="copy">
        <CopyButton label="Copy message" text="Copied from the page of controls" />
      </KitRow>
    </KitSection>
  )
}
