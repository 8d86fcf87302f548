/** For a name from outside that has no words here, such as a newer state: "on_hold" reads "On hold". */
export const plainWords = (name: string): string =>
  name.replaceAll('_', ' ').replace(/^./u, (first) => first.toUpperCase())
