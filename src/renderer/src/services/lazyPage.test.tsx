/*
 * Checks that a preloaded page is there in the very first render: `getByText` looks once without
 * waiting, so even a short fallback would fail.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { lazyPage } from './lazyPage'

afterEach(cleanup)

it('shows a page at once that was loaded before', async () => {
  const Greeting = lazyPage(async () => ({ name }: { name: string }) => <p>Hello {name}</p>)
  await Greeting.preload()
  render(<Greeting name="Maria" />)
  expect(screen.getByText('Hello Maria')).toBeDefined()
})
