const KEY = /^\s*[A-Za-z_][\w.-]*\s*:/

/** How much of the text people never see: a byte-order mark, and front matter that has at least one key. */
export function lengthOfHead(text: string): number {
  const start = text.startsWith('\uFEFF') ? 1 : 0
  let hasKey = false
  let end = start
  for (const [line] of text.slice(start).matchAll(/[^\n]*(?:\n|$)/g)) {
    const isFirst = end === start
    end += line.length
    const isRule = line.trim() === '---'
    if (isFirst) {
      if (!isRule) return start
    } else if (isRule) {
      return hasKey ? end : start
    } else if (KEY.test(line)) {
      hasKey = true
    }
  }
  return start
}
