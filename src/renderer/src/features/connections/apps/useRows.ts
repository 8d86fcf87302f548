import { useEffect, useState } from 'react'
import { useLocation } from '@renderer/kit/router/Router'
import { wantsLessMotion } from '@renderer/kit/lib/wantsLessMotion'
import type { AppEntry } from './appEntries'

/** What marks a row in the list: its name in links, and whether somebody was sent to it. */
export interface RowPlace {
  'data-connector-key': string
  className?: string
}

/**
 * Connected ones first, as soon as all are known: they would push each other about. An entry stays where it is while
 * people look, also when they connect it, until others join them.
 */
export function useOrder(entries: readonly AppEntry[], isComplete: boolean): AppEntry[] {
  const [order, setOrder] = useState<readonly string[]>([])
  const isPlaced = ({ key }: AppEntry) => order.includes(key)
  if (isComplete && !entries.every(isPlaced)) {
    const sorted = entries.toSorted((a, b) => Number(b.isConnected) - Number(a.isConnected))
    setOrder(sorted.map(({ key }) => key))
    return sorted
  }
  return entries.filter(isPlaced).sort((a, b) => order.indexOf(a.key) - order.indexOf(b.key))
}

/** Brings the application into view that an address names: "/settings?section=apps&connector=notion". */
export function useSoughtRow(isShown: boolean): (key: string) => RowPlace {
  const { search } = useLocation()
  const sought = new URLSearchParams(search).get('connector')
  useEffect(() => {
    if (!sought || !isShown) return
    const row = document.querySelector(`[data-connector-key="${CSS.escape(sought)}"]`)
    row?.scrollIntoView({ behavior: wantsLessMotion() ? 'auto' : 'smooth', block: 'center' })
  }, [sought, isShown])

  return (key) => ({
    'data-connector-key': key,
    className: key === sought ? 'managed-app-card--sought' : undefined,
  })
}
