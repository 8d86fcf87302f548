import { type Clock, systemClock } from '@shared/time/clock'
import type { ReactNode } from 'react'
import { createStore } from 'zustand/vanilla'

export type ToastVariant = 'info' | 'success' | 'error' | 'loading'

export interface ToastAction {
  label: string
  onClick: () => void
}

export interface Toast {
  readonly id: string
  readonly message: string
  readonly variant: ToastVariant
  readonly icon?: ReactNode
  /** Milliseconds until it leaves by itself; null for one that stays until dismissed. */
  readonly duration: number | null
  readonly action?: ToastAction
}

export type ToastOptions = Partial<Omit<Toast, 'id' | 'message'>>

const DEFAULT_DURATION_MS = 4000

export type ToastStore = ReturnType<typeof createToastStore>

export function createToastStore(clock: Clock) {
  const toasts = createStore<readonly Toast[]>()(() => [])
  const timers = new Map<string, () => void>()
  let count = 0
  let isHeld = false

  function startTimer(id: string, duration: number | null) {
    timers.get(id)?.()
    timers.delete(id)
    if (duration !== null && !isHeld)
      timers.set(
        id,
        clock.after(duration, () => dismiss(id)),
      )
  }

  function show(message: string, options: ToastOptions = {}): string {
    const { variant = 'info' } = options
    const { duration = variant === 'loading' ? null : DEFAULT_DURATION_MS } = options
    count += 1
    const id = `toast-${count}`
    toasts.setState((list) => [...list, { ...options, id, message, variant, duration }], true)
    startTimer(id, duration)
    return id
  }

  function dismiss(id: string) {
    startTimer(id, null)
    const list = toasts.getState()
    const rest = list.filter((toast) => toast.id !== id)
    if (rest.length < list.length) toasts.setState(rest, true)
  }

  /** Leaves alone what the patch does not name; a member that is given as undefined is removed. */
  function update(id: string, patch: Partial<Omit<Toast, 'id'>>) {
    const list = toasts.getState()
    if (!list.some((toast) => toast.id === id)) return
    toasts.setState(
      list.map((toast) => (toast.id === id ? { ...toast, ...patch } : toast)),
      true,
    )
    if (patch.duration !== undefined) startTimer(id, patch.duration)
  }

  /** Keeps all notices until the returned function gives each its whole time again. */
  function hold(): () => void {
    const restart = () => toasts.getState().forEach(({ id, duration }) => startTimer(id, duration))
    isHeld = true
    restart()
    return () => {
      isHeld = false
      restart()
    }
  }

  const showAs = (variant: ToastVariant) => (message: string, options?: ToastOptions) =>
    show(message, { ...options, variant })

  return {
    show,
    loading: showAs('loading'),
    success: showAs('success'),
    error: showAs('error'),
    info: showAs('info'),
    dismiss,
    update,
    hold,
    getToasts: toasts.getState,
    /** The listener gets the whole list after every change. */
    subscribe: toasts.subscribe,
  }
}

/** The notices of this window. */
export const toast = createToastStore(systemClock)
