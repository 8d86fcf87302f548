import { render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, it } from 'vitest'
import { WITHOUT_RECORDINGS } from '../createRecordings'
import { RecordingList } from './RecordingList'

it('sends nobody on a web page to what only the desktop app can do', () => {
  render(<RecordingList state={WITHOUT_RECORDINGS} />, { wrapper: MemoryRouter })
  expect(screen.getByText(/only available in the desktop app/)).toBeTruthy()
  expect(screen.queryByRole('button', { name: 'Enable meeting detection' })).toBeNull()
})
