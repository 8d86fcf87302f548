import {
  ActivityList,
  rowsForScene,
  type SearchScene,
  titleForScene,
  TypingDots,
} from '@renderer/features/transcript'
import './outputs.css'

/** Stands in for an answer until the deployment has taken the question up. */
export const SearchingState = ({ scene }: { scene: SearchScene }) => (
  <section className="searching-state" role="status" aria-label={titleForScene(scene)}>
    <p className="live-status">
      {titleForScene(scene)}
      <TypingDots />
    </p>
    <ActivityList rows={rowsForScene(scene)} variant="searching" />
  </section>
)
