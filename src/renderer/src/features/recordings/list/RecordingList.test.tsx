/*
 * Checks that the empty list on a web page explains itself without offering a desktop setting.
 */
import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { Router } from '@renderer/kit/router/Router'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { WITHOUT_RECORDINGS } from '../createRecordings'
import { RecordingList } from './RecordingList'

it('sends nobody on a web page to what only the desktop app can do', () => {
  // Leaving out `actions` is what makes this a web page.
  render(
    <Router history={createMemoryHistory()}>
      <RecordingList state={WITHOUT_RECORDINGS} />
    </Router>,
  )
  expect(screen.getByText(/only available in the desktop app/)).toBeTruthy()
  // Detection is off in this state, so the missing `actions` alone keep the button away.
  expect(screen.queryByRole('button', { name: 'Enable meeting detection' })).toBeNull()
})
