import type { DesktopHost } from '@loomwell/desktop-host'
import { sleep, type Clock } from '@shared/time/clock'
import type { GlobalKeys } from './keys'

/** Programs read the clipboard only after they heard of its new content, and paste in their own time. */
const CLIPBOARD_SETTLE_MS = 40
const PASTE_SETTLE_MS = 150

export interface DeliveryDeps {
  host: Pick<DesktopHost, 'platform' | 'windows' | 'clipboard'>
  keys: Pick<GlobalKeys, 'insertText' | 'paste'>
  clock: Clock
}

/** Control alone belongs to what runs in them, so they paste with Shift as well. */
const TERMINAL = /term|konsole|kitty|alacritty|ghostty|guake|kgx|ptyxis|tilda|tilix|yakuake/i

/** Writes the text where the person's caret is, in whatever program that may be. */
export async function deliverText(
  text: string,
  { host, keys, clock }: DeliveryDeps,
  signal: AbortSignal,
): Promise<void> {
  const own = host.windows.all().find((window) => !window.isDestroyed && window.isFocused)
  if (own && (await host.windows.hasKeyboard())) return own.insertText(text)
  if (host.platform === 'darwin') return keys.insertText(text)
  await host.clipboard.writeText(text)
  await sleep(clock, CLIPBOARD_SETTLE_MS, signal)
  await keys.paste(text, TERMINAL.test(await host.windows.programWithKeyboard()))
  await sleep(clock, PASTE_SETTLE_MS, signal)
}

/** A short word, at least six times in a row, is an echo of the recogniser and not of the person. */
const ECHO = /(?<![\p{L}\p{N}_])(\p{L}{1,2})(?:[ \t]+\1(?![\p{L}\p{N}_])){5,}/gu

export const withoutEchoes = (text: string): string => text.replace(ECHO, '$1')
