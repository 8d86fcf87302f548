import { useEffect, useState } from 'react'
import { Tooltips } from '@renderer/kit/controls/Tooltips'
import { Toaster } from '@renderer/kit/toasts/Toaster'
import { BasicsSection } from './BasicsSection'
import { ButtonsSection } from './ButtonsSection'
import { ChoicesSection } from './ChoicesSection'
import { DialogsSection } from './DialogsSection'
import { FieldsSection } from './FieldsSection'
import './KitPage.css'
import { ListsSection } from './ListsSection'
import { MenusSection } from './MenusSection'
import { PanelsSection } from './PanelsSection'

const SECTIONS = [
  BasicsSection,
  ButtonsSection,
  FieldsSection,
  ChoicesSection,
  ListsSection,
  PanelsSection,
  MenusSection,
  DialogsSection,
]

const THEMES = ['light', 'dark'] as const

/** Every shared control in all its states, in both themes side by side. Not part of a release. */
export function KitPage() {
  const [overlayTheme, setOverlayTheme] = useState<(typeof THEMES)[number]>('light')

  // Dialogs, menus and notices are drawn at the end of the page: they take the theme last worked in.
  useEffect(() => {
    document.documentElement.dataset.theme = overlayTheme
  }, [overlayTheme])

  return (
    <main className="kit">
      {THEMES.map((theme) => (
        <div
          key={theme}
          className="kit-theme"
          data-theme={theme}
          onPointerDownCapture={() => setOverlayTheme(theme)}
          onFocusCapture={() => setOverlayTheme(theme)}
        >
          {SECTIONS.map((Section) => (
            <Section key={Section.name} />
          ))}
        </div>
      ))}
      <Toaster />
      <Tooltips />
    </main>
  )
}
