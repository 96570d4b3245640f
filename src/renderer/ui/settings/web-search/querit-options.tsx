/*
 * Offers how many results Querit returns and how far back it looks. Both selects read the stored
 * web search settings and write a choice back at once through `changeWebSearch`, which leaves the
 * other settings as they are.
 */
import { range } from 'es-toolkit'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { SettingLabel } from '../controls/setting-label'
import { changeWebSearch, useWebSearchSettings } from './web-search-settings'

/**
 * Shown when the stored number is missing or 0, because `||` passes over both. Nothing is written
 * until people choose.
 */
const STANDARD_RESULTS = 5

export function QueritOptions() {
  const t = useTranslate()
  const { queritMaxResults, queritTimeRange } = useWebSearchSettings()
  const times = [
    { value: 'none', label: t('None') },
    { value: 'd1', label: t('Day') },
    { value: 'w1', label: t('Week') },
    { value: 'm1', label: t('Month') },
    { value: 'y1', label: t('Year') },
  ]
  // `range(1, 11)` leaves out its end, so the choices are 1 to 10. They are strings for the select
  // and become numbers again when stored.
  return (
    <section className="flex flex-col gap-4">
      <h3 className="font-semibold">{t('Querit Search Options')}</h3>
      <div className="flex flex-col gap-1">
        <SettingLabel label={t('Max Results')} help={t('Maximum number of results to return.')} />
        <AdaptiveSelect
          aria-label={t('Max Results')}
          className="max-w-xs"
          data={range(1, 11).map(String)}
          value={String(queritMaxResults || STANDARD_RESULTS)}
          onChange={chosen => changeWebSearch({ queritMaxResults: Number(chosen) })}
        />
      </div>
      <div className="flex flex-col gap-1">
        <SettingLabel label={t('Time Range')} help={t('Time range of the search. For example, the last month.')} />
        <AdaptiveSelect
          aria-label={t('Time Range')}
          className="max-w-xs"
          data={times}
          value={queritTimeRange ?? 'none'}
          onChange={chosen => changeWebSearch({ queritTimeRange: chosen })}
        />
      </div>
    </section>
  )
}
