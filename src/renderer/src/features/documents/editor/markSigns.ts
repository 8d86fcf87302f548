import { type AnyExtension, InputRule, Mark, PasteRule } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'

const isApart = (match: RegExpMatchArray) => /^\s|\s$/.test(match.at(-1) ?? '')

/** Signs make words bold or italic only where they touch them, as in Markdown: "2 * 3 * 4" is a sum. */
const touchingWords = (mark: Mark): Mark =>
  mark.extend({
    addInputRules() {
      return (this.parent?.() ?? []).map(
        (rule) =>
          new InputRule({
            ...rule,
            handler: (typed) => (isApart(typed.match) ? null : rule.handler(typed)),
          }),
      )
    },
    addPasteRules() {
      return (this.parent?.() ?? []).map(
        (rule) =>
          new PasteRule({
            ...rule,
            handler: (pasted) => (isApart(pasted.match) ? undefined : rule.handler(pasted)),
          }),
      )
    },
  })

const hasSigns = (extension: AnyExtension): extension is Mark =>
  extension instanceof Mark && ['bold', 'italic', 'strike'].includes(extension.name)

export const TextKit = StarterKit.extend({
  addExtensions() {
    const extensions = this.parent?.() ?? []
    return extensions.map((each) => (hasSigns(each) ? touchingWords(each) : each))
  },
})
