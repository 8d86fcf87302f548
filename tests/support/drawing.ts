/** Each level stands ten times in the next one: nobody could finish nine of them. */
export function drawing(levels: number): string {
  const groups = Array.from({ length: levels }, (_, level) => {
    const uses = `<use href="#level${level}"/>`.repeat(10)
    return `<g id="level${level + 1}">${uses}</g>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">
    <defs><rect id="level0" width="9" height="9"/>${groups.join('')}</defs><use href="#level${levels}"/>
  </svg>`
}
