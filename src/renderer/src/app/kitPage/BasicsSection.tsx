/*
 * Lays out the kit's colours and basic text styles on one page, to be judged by eye. It holds no
 * state.
 */
import { KitRow, KitSection } from './KitSection'

/**
 * Each name is the label, the React key and, with two dashes before it, a CSS custom property:
 * `ink-2` is painted with `var(--ink-2)`. So a name may appear only once and must match the style
 * sheet.
 */
const COLOURS = [
  'bg',
  'surface',
  'surface-2',
  'hover',
  'active',
  'line',
  'line-strong',
  'ink',
  'ink-2',
  'ink-3',
  'accent',
  'accent-soft',
  'accent-text',
  'danger',
  'danger-soft',
  'warn',
  'warn-soft',
  'ok',
  'ok-soft',
]

/**
 * The last paragraph mixes accented Latin, Greek and Cyrillic letters, which shows whether the
 * typeface covers them.
 */
export function BasicsSection() {
  return (
    <KitSection title="Colour and type">
      <KitRow>
        {COLOURS.map((name) => (
          <span key={name} className="kit-swatch" style={{ '--swatch': `var(--${name})` }}>
            {name}
          </span>
        ))}
      </KitRow>
      <h1>Launch plan, third quarter</h1>
      <h2>What has to be true</h2>
      <p style={{ fontSize: 'var(--text-lg)', lineHeight: 'var(--leading-reading)' }}>
        Every reseller has prices, photos and a sample in hand a week before the launch. Support
        knows the <em>three</em> most likely questions, <strong>by heart</strong>, and where to find{' '}
        <a href="#plan">the plan</a>. Run <code>make samples</code>, or press <kbd>Ctrl K</kbd>.
      </p>
      <p style={{ color: 'var(--ink-2)', fontSize: 'var(--text-sm)' }}>
        Edited by Ines, 2 hours ago. Żółć, Ångström, Ελληνικά, Кириллица.
      </p>
    </KitSection>
  )
}
