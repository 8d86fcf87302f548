/*
 * Draws a bar for each period and spells out the exact count of one active bar. `UsageBarChart`
 * derives total, peak and active bar from its props and remembers only the `start` of the chosen
 * one. `Plot` turns the peak into axis marks, scales the bars to the top mark and moves focus by
 * key. Pointing at, focusing or clicking a `PlotBar` reports its `start` back up, which changes
 * the active bar and with it the text below the plot.
 */
import { type KeyboardEvent, memo, useRef, useState } from 'react'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import type { Period, UsageQuery } from '@renderer/services/loomwell/admin/usageReports'
import { dayLabel, formatCount, monthLabel, rangeLabel } from '../dates'
import { marksFor } from './scale'
import './UsageBarChart.css'
import { useBarLayout } from './useBarLayout'

/**
 * `start` identifies a bar, both as its React key and as the remembered choice, so it must be
 * unique within a chart.
 */
export interface Bar extends Period {
  value: number
}

interface UsageBarChartProps {
  title: string
  bars: readonly Bar[]
  groupBy: UsageQuery['groupBy']
  timezone: string
  /** What is counted, in words. */
  unit: string
}

/**
 * The largest mark written out in full; from 10,000 on marks take the compact form to stay short.
 */
const MOST_IN_FULL = 9999
const shortFormat = new Intl.NumberFormat(undefined, {
  notation: 'compact',
  maximumFractionDigits: 1,
})
/**
 * For a top of 20,000 the marks down to 10,000 are shortened, in English to 20K, 15K and 10K,
 * while 5000 is written in full.
 */
const markLabel = (value: number) =>
  value > MOST_IN_FULL ? shortFormat.format(value) : formatCount(value)

/** One bar a period, and the exact count of the one that somebody points at. */
export function UsageBarChart({ title, bars, groupBy, timezone, unit }: UsageBarChartProps) {
  const [chosen, setChosen] = useState('')
  // The empty string matches no period, so the last bar is active at first. The same happens when
  // new data no longer holds the chosen period. Only an empty list leaves this undefined, and then
  // the empty text is shown.
  const active = bars.find(({ start }) => start === chosen) ?? bars.at(-1)
  // The leading 0 covers an empty list, for which `Math.max` alone would give -Infinity.
  const peak = Math.max(0, ...bars.map(({ value }) => value))
  const total = bars.reduce((sum, { value }) => sum + value, 0)
  const caption = `${groupBy === 'month' ? 'Monthly' : 'Daily'} totals · ${timezone}`
  return (
    <section className="usage-chart">
      <header>
        <h3>{title}</h3>
        <b>
          {formatCount(total)} {unit} shown
        </b>
        <small>{caption}</small>
        <small>{active ? `${formatCount(peak)} peak ${unit}` : 'No history'}</small>
      </header>
      {active ? (
        <>
          <Plot
            {...{ bars, active, groupBy, unit, peak }}
            label={`${title}, ${caption}. Focus a bar for its exact count.`}
            onActivate={setChosen}
          />
          <p className="usage-active" aria-live="polite">
            <span>
              {rangeLabel(active)}
              {active.live && ' · In progress'}
            </span>
            <b>
              {formatCount(active.value)} {unit}
            </b>
          </p>
          <p className="usage-note">
            Hover, focus, or tap a bar to see exact usage.{' '}
            {bars.some(({ live }) => live)
              ? 'The current period is still in progress.'
              : 'All periods shown are complete.'}
          </p>
        </>
      ) : (
        <p className="settings-empty">No periods to display.</p>
      )}
    </section>
  )
}

interface PlotProps extends Pick<UsageBarChartProps, 'bars' | 'groupBy' | 'unit'> {
  label: string
  /**
   * Must be an object out of `bars`, not a copy: it is compared by reference to find the active
   * bar.
   */
  active: Bar
  peak: number
  onActivate(start: string): void
}

function Plot({ bars, active, groupBy, unit, peak, label, onActivate }: PlotProps) {
  const scroller = useRef<HTMLDivElement>(null)
  // Dates are counted back from the last bar, so the newest one always has its date: with 10 bars
  // and `labelEvery` 5, indexes 9 and 4 are labelled.
  const { labelEvery } = useBarLayout(scroller, bars.length, groupBy)
  const marks = marksFor(peak)
  // Marks run from the top down, so the first is the full height of the plot. With a peak of 41
  // the top is 80: a bar of 41 gets a share of about 0.51, and the mark 60 sits a quarter of the
  // way down.
  const [top = 1] = marks

  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    const next = itemReachedBy(event, bars, active, 'horizontal')
    // Keys that lead to no bar keep their usual effect; only a handled one is prevented.
    if (!next) return
    event.preventDefault()
    // Works because each bar renders exactly one button, in the order of `bars`. Focusing it fires
    // `onFocus`, which makes the bar active, so nothing is set here directly.
    event.currentTarget.querySelectorAll('button')[bars.indexOf(next)]?.focus()
  }

  return (
    <div className="usage-plot">
      {marks.map((mark) => (
        <div key={mark} aria-hidden style={{ '--from-top': 1 - mark / top }}>
          <span className="usage-mark">{markLabel(mark)}</span>
          <i className="usage-line" />
        </div>
      ))}
      <div
        ref={scroller}
        className="usage-bars"
        role="group"
        aria-label={label}
        onKeyDown={moveByKey}
      >
        {bars.map((bar, index) => (
          <PlotBar
            key={bar.start}
            bar={bar}
            unit={unit}
            share={bar.value / top}
            groupBy={(bars.length - 1 - index) % labelEvery === 0 ? groupBy : null}
            isActive={bar === active}
            onActivate={onActivate}
          />
        ))}
      </div>
    </div>
  )
}

interface PlotBarProps extends Pick<PlotProps, 'unit' | 'onActivate'> {
  bar: Bar
  /** Of the height of the plot. */
  share: number
  /** Null where there is no room for a date. */
  groupBy: UsageQuery['groupBy'] | null
  /**
   * Also puts just this bar in the tab order; the others are reached by key from it.
   */
  isActive: boolean
}

/** There may be one for each day of a year, and the pointer changes only two at a time. */
const PlotBar = memo(function PlotBar(props: PlotBarProps) {
  // For `memo` to skip a bar, its props must stay identical: `onActivate` is a state setter, which
  // React keeps stable, and `bar` is the object from the list.
  const { bar, unit, share, groupBy, isActive, onActivate } = props
  const count = `${rangeLabel(bar)}: ${formatCount(bar.value)} ${unit}`
  const name = bar.live ? `${count} (current period, partial)` : count
  // Pointer moves call this again and again over one bar, but setting the same `start` changes no
  // state.
  const activate = () => onActivate(bar.start)
  return (
    <button
      type="button"
      className={bar.live ? 'usage-bar is-live' : 'usage-bar'}
      aria-label={name}
      aria-pressed={isActive}
      title={name}
      tabIndex={isActive ? 0 : -1}
      onPointerMove={activate}
      onFocus={activate}
      onClick={activate}
    >
      <i style={{ '--share': share }} />
      {groupBy && (
        <small>{groupBy === 'month' ? monthLabel(bar.start) : dayLabel(bar.start)}</small>
      )}
    </button>
  )
})
