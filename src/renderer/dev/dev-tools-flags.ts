// What developers switch on for themselves. It stays on this machine, outside of the settings.

export const SHOW_GUIDE_DEV_BUTTONS_KEY = 'dev-tools:show-guide-dev-buttons'
export const FORCE_SHOW_NEW_USER_SCENARIO_CARDS_KEY = 'dev-tools:force-show-new-user-scenario-cards'

export const getShowGuideDevButtonsFlag = () => isOn(SHOW_GUIDE_DEV_BUTTONS_KEY)
export const setShowGuideDevButtonsFlag = (enabled: boolean) => turn(SHOW_GUIDE_DEV_BUTTONS_KEY, enabled)

/** Also people who have had many answers then see what the home page shows to new ones. */
export const getForceShowNewUserScenarioCardsFlag = () => isOn(FORCE_SHOW_NEW_USER_SCENARIO_CARDS_KEY)
export const setForceShowNewUserScenarioCardsFlag = (enabled: boolean) =>
  turn(FORCE_SHOW_NEW_USER_SCENARIO_CARDS_KEY, enabled)

const hasWindow = () => typeof window !== 'undefined'
const isOn = (key: string) => hasWindow() && localStorage.getItem(key) === 'true'

function turn(key: string, enabled: boolean): void {
  if (hasWindow()) localStorage.setItem(key, String(enabled))
}
