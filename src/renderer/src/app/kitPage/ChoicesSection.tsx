/*
 * Shows the controls for choosing from a list, choosing several and switching on or off. The
 * controls are fed from a few shared states, so a choice in one shows at once in the others that
 * use the same state. This makes it easy to see whether the variants agree on the same value.
 */
import { useState } from 'react'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { KitRow, KitSection } from './KitSection'

/**
 * The entries differ on purpose of display: only the first has `keywords`, and the last has a hint
 * much longer than the others.
 */
const MODELS = [
  { value: 'large', label: 'Northlight Large', hint: 'Slow and thorough', keywords: 'reasoning' },
  { value: 'small', label: 'Northlight Small', hint: 'Quick answers' },
  {
    value: 'local',
    label: 'On this computer',
    hint: 'Nothing leaves the house, whatever it is asked',
  },
]
/**
 * Built once, when the module loads, from the runtime's own zone names. That gives the box a list
 * of hundreds of entries, each with its name as both value and label.
 */
const ZONES = Intl.supportedValuesOf('timeZone').map((zone) => ({ value: zone, label: zone }))
const EFFORTS = [
  { value: 'low', label: 'Low' },
  { value: 'high', label: 'High' },
  { value: 'xhigh', label: 'Highest' },
]
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'].map((day) => ({
  value: day,
  label: day,
}))

export function ChoicesSection() {
  // Shared by three boxes. The search box always gets an empty value, so what is picked there
  // appears in the stacked and the disabled box instead.
  const [model, setModel] = useState('large')
  // Has to be one of the names in `ZONES`, or the box starts with a value that no option has.
  const [zone, setZone] = useState('Europe/Lisbon')
  // Two appearances in three sizes make six controls, and all of them move together.
  const [effort, setEffort] = useState('low')
  // An array, because the control for days is `multiple`.
  const [days, setDays] = useState(['Mon', 'Wed'])
  // "Show less" shows the opposite: while this is true it is off, and switching it on passes true,
  // which is stored here as false. The two fixed switches ignore this value and keep their own
  // `checked`.
  const [isOn, setIsOn] = useState(true)
  return (
    <KitSection title="Choices">
      <div className="kit-columns">
        <ComboBox ariaLabel="Time zone" value={zone} onChange={setZone} options={ZONES} />
        <ComboBox
          ariaLabel="Search models"
          appearance="search"
          placeholder="Search models"
          value=""
          onChange={setModel}
          options={MODELS}
        />
        <ComboBox ariaLabel="Model" stacked value={model} onChange={setModel} options={MODELS} />
        <ComboBox
          ariaLabel="Model"
          disabled="Add a provider first."
          value={model}
          onChange={setModel}
          options={MODELS}
        />
      </div>
      {(['pills', 'joined'] as const).map((appearance) => (
        <KitRow key={appearance} label={appearance}>
          {(['2xs', 'xs', 'sm'] as const).map((size) => (
            <SegmentedControl
              key={size}
              ariaLabel="Effort"
              appearance={appearance}
              size={size}
              value={effort}
              onChange={setEffort}
              options={EFFORTS}
            />
          ))}
        </KitRow>
      ))}
      <KitRow label="several">
        <SegmentedControl
          ariaLabel="Days"
          multiple
          value={days}
          onChange={setDays}
          options={DAYS}
        />
      </KitRow>
      <KitRow label="switches">
        <SlideToggle label="Show thinking" checked={isOn} onChange={setIsOn} />
        <SlideToggle label="Show less" checked={!isOn} onChange={(on) => setIsOn(!on)} />
        <SlideToggle
          label="Fixed, on"
          checked
          disabled="Your organisation decides this."
          onChange={setIsOn}
        />
        <SlideToggle
          label="Fixed, off"
          checked={false}
          disabled="Your organisation decides this."
          onChange={setIsOn}
        />
        <SlideToggle
          label="Small"
          checked={isOn}
          onChange={setIsOn}
          size={{ width: 24, height: 14, thumbSize: 10 }}
        />
      </KitRow>
    </KitSection>
  )
}
