/** What one change has replaced: the letters from one place to another. */
interface Change {
  from: number
  to: number
  text: string
}

/**
 * A text that was changed in two places at once, with both changes. What somebody has written stays, also where the
 * other one has removed the words around it. Without a text from before, mine takes the place of theirs.
 */
export function joinTexts(before: string | undefined, mine: string, theirs = ''): string {
  if (before === undefined) return mine
  if (mine === before || mine === theirs) return theirs
  if (theirs === before) return mine
  const [own, other] = [changeOf(before, mine), changeOf(before, theirs)]
  const [first, second] = isEarlier(own, other) ? [own, other] : [other, own]
  const isSamePlace = first.from === second.to
  if (first.to <= second.from && !isSamePlace)
    return [
      before.slice(0, first.from),
      first.text,
      before.slice(first.to, second.from),
      second.text,
      before.slice(second.to),
    ].join('')
  if (!own.text !== !other.text) return own.text ? mine : theirs
  const [from, to] = [first.from, Math.max(first.to, second.to)]
  const partOf = (after: string) => after.slice(from, after.length - (before.length - to))
  const part = own.text ? inOneText(partOf(theirs), partOf(mine)) : ''
  return before.slice(0, from) + part + before.slice(to)
}

function changeOf(before: string, after: string): Change {
  const shorter = Math.min(before.length, after.length)
  let from = 0
  while (from < shorter && before[from] === after[from]) from += 1
  let same = 0
  while (same < shorter - from && before.at(-1 - same) === after.at(-1 - same)) same += 1
  return { from, to: before.length - same, text: after.slice(from, after.length - same) }
}

const isEarlier = (a: Change, b: Change): boolean =>
  a.from < b.from || (a.from === b.from && a.to < b.to)

/** One may carry on the other. */
function inOneText(first: string, second: string): string {
  if (second.startsWith(first.trim())) return second
  return first.startsWith(second.trim()) ? first : `${first}\n\n${second}`
}
