/*
 * Shows fixed advice on using language models: check important facts, keep prompts short and plan
 * larger work. It takes no props and holds no state, so changing it means changing the text.
 */
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'

export const DisclaimerPanel = () => (
  <SettingsGroup isFirst title="Disclaimer">
    <div className="settings-text">
      <p>
        Language models can be wrong, also when they sound certain. Confirm important facts from
        other sources before you rely on them.
      </p>
      <p>
        Short, focused prompts get better answers. Split a large request into steps and ask for one
        at a time.
      </p>
      <p>
        Work of several steps goes better with a plan. Ask for the plan first, and change it before
        the work begins.
      </p>
    </div>
  </SettingsGroup>
)
