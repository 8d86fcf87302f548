import 'react'

declare module 'react' {
  interface CSSProperties {
    /** Variables that a stylesheet reads, set from code. */
    [variable: `--${string}`]: string | number | undefined
  }
}
