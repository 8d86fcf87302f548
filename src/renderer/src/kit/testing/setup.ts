import { cleanup, configure } from '@testing-library/react'
import { afterEach, vi } from 'vitest'
import { PATIENCE_MS } from '@shared/testing/patience'

configure({ asyncUtilTimeout: PATIENCE_MS })

// The page of these tests has no top layer; what belongs there stands in its place.
HTMLElement.prototype.showPopover ??= () => {}

// Test files share one page.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  document.body.replaceChildren()
  localStorage.clear()
  sessionStorage.clear()
})
