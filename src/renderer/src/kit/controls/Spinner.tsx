import './Spinner.css'

/** An open circle that turns, in the colour and at the icon size of its surroundings. */
export function Spinner() {
  return <span className="spinner" aria-hidden="true" />
}
