/*
 * Where the page has no clipboard, the text is copied by selecting it in a temporary field that is
 * gone afterwards, and a copy command that returns false becomes an error.
 */
import { expect, it, vi } from 'vitest'
import { copyText } from './copyText'

it('copies on a page that has no clipboard of its own, and gives the focus back', async () => {
  vi.stubGlobal('navigator', {})
  const copied: string[] = []
  let hasRoom = true
  Object.assign(document, {
    execCommand() {
      // The fallback has to focus its field before it copies, or nothing is recorded here.
      const field = document.activeElement
      if (field instanceof HTMLTextAreaElement) copied.push(field.value)
      return hasRoom
    },
  })
  document.body.innerHTML = '<div role="dialog"><button>Copy</button></div>'
  const button = document.querySelector('button')
  button?.focus()

  await copyText('Hello')
  expect(copied).toEqual(['Hello'])
  expect(document.activeElement).toBe(button)
  expect(document.querySelector('textarea')).toBeNull()
  hasRoom = false
  await expect(copyText('Hello')).rejects.toThrow('Copy command failed.')
})
