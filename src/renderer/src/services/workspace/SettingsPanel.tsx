import { type ComponentType, createElement } from 'react'
import type { SettingsSection } from '@renderer/kit/settings/sections'
import { lazyPage } from './lazyPage'
import { PageErrorBoundary } from './PageErrorBoundary'

const panels = new WeakMap<SettingsSection, ComponentType>()

function panelOf(section: SettingsSection) {
  const panel = panels.get(section) ?? lazyPage(section.load)
  panels.set(section, panel)
  return panel
}

/** The panel of a section, which loads when it is first opened. */
export const SettingsPanel = ({ section }: { section: SettingsSection }) => (
  <PageErrorBoundary>{createElement(panelOf(section))}</PageErrorBoundary>
)
