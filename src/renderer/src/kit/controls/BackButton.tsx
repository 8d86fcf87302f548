import { ChevronLeft } from 'lucide-react'
import { Button, type ButtonProps } from './Button'

/** The way back to where people came from: `<BackButton …>Your providers</BackButton>` */
export const BackButton = ({ children, ...button }: Omit<ButtonProps, 'variant'>) => (
  <Button {...button} variant="link">
    <ChevronLeft />
    {children}
  </Button>
)
