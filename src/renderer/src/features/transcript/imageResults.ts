/*
 * Checks untyped image results and passes on those that have a non-blank id and three external web
 * addresses. A result that fails one of these checks is dropped by itself, without spoiling the
 * others.
 */
import { textOf } from '@shared/json/records'
import { filledList, storedRecords } from './activities/storedFields'
import { trimmedText } from './activities/values'
import type { ImageResult } from './chatMessage'
import { isExternalHttpUrl } from './externalUrl'

const webAddress = (value: unknown): string | undefined => {
  const address = textOf(value)
  return address && isExternalHttpUrl(address) ? address : undefined
}

/**
 * Strings, NaN, infinities, zero and negative numbers all become 0, so the size is a whole number
 * in any case: 640.4 gives 640.
 */
const pixels = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.round(value) : 0

/** The images of an answer that can be shown, opened and attached. */
export const normalizeImageResults = (results: unknown): readonly ImageResult[] | undefined =>
  filledList(
    storedRecords(results).flatMap((result) => {
      const id = textOf(result.id)
      const thumbnailUrl = webAddress(result.thumbnailUrl)
      const attachUrl = webAddress(result.attachUrl)
      const sourceUrl = webAddress(result.sourceUrl)
      if (!id?.trim() || !thumbnailUrl || !attachUrl || !sourceUrl) return []
      // The raw fields are spread first, so that the checked values below replace them.
      return {
        ...result,
        id,
        thumbnailUrl,
        attachUrl,
        sourceUrl,
        photographer: trimmedText(result.photographer),
        width: pixels(result.width),
        height: pixels(result.height),
      }
    }),
  )
