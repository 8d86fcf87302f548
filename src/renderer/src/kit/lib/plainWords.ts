/** What people read for a name from outside. One without a label, such as "on_hold", reads "On hold". */
export function plainWords(name: string, labels: Readonly<Record<string, string>> = {}): string {
  const label = Object.hasOwn(labels, name) ? labels[name] : undefined
  return label ?? name.replaceAll('_', ' ').replace(/^./u, (first) => first.toUpperCase())
}
