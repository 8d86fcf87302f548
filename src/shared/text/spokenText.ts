/** Markdown as one would read it aloud. */
export const spokenText = (markdown: string): string =>
  markdown
    .replace(/```[\s\S]*?(```|$)/g, ' ')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^[^\S\n]{0,3}(#{1,6}\s+|>[^\S\n]?|[-*+]\s+|\d+\.\s+)/gm, '')
    .replace(/\*\*|__|~~|[*_`]/g, '')
    .replace(/\|/g, ' ')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
