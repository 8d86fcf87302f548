/// <reference types="vite/types/importMeta.d.ts" />
const scripts = import.meta.glob<string>('./scripts/*.txt', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** What agents say in their stories, which people edit like any other text. */
export function storyText(name: string): string {
  const text = scripts[`./scripts/${name}.txt`]
  if (text === undefined) throw new Error(`There is no script called ${name}`)
  return text
}
