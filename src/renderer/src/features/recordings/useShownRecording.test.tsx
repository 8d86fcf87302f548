/*
 * Renders the hook under a router with a memory history and feeds it growing lists, newest first,
 * with no recording named in the address.
 */
import type { ListedRecording } from '@shared/bridge'
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { Router } from '@renderer/kit/router/Router'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { useShownRecording } from './useShownRecording'

const listed = (...ids: string[]) => ids.map((id) => ({ id }) as ListedRecording)

it('shows the newest recording, and that of the last visit only until there is a newer one', () => {
  const history = createMemoryHistory()
  const { result, rerender } = renderHook(useShownRecording, {
    wrapper: ({ children }) => <Router history={history}>{children}</Router>,
    initialProps: { recordings: listed('monday'), isRead: false },
  })
  const shown = () => result.current.recording?.id
  // Monday is shown but not remembered, because the list does not count as read yet.
  expect(shown()).toBe('monday')
  rerender({ recordings: listed('tuesday', 'monday'), isRead: true })
  expect(shown()).toBe('tuesday')
  // Tuesday was remembered once the list was read, so Wednesday does not replace it.
  rerender({ recordings: listed('wednesday', 'tuesday', 'monday'), isRead: true })
  expect(shown()).toBe('tuesday')
})
