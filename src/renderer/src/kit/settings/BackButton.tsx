import { ChevronLeft } from 'lucide-react'
import { Button, type ButtonProps } from '../controls/Button'

/** The way back to what stands above in the settings: `<SettingsGroup back={<BackButton …>Your providers</BackButton>}>` */
export const BackButton = ({ children, ...button }: Omit<ButtonProps, 'variant'>) => (
  <Button {...button} variant="link">
    <ChevronLeft />
    {children}
  </Button>
)
