import { useQuery } from '@tanstack/react-query'
import type { SettingNeed } from '../../../core/settings/setting-row'
import { isMet } from '../../../platform/settings/setting-needs'

/** Whether there is what a setting needs to change anything. False until that is known. */
export function useNeed(need: SettingNeed | undefined): boolean {
  const { data = false } = useQuery({
    queryKey: ['setting-need', need],
    queryFn: () => isMet(need),
    staleTime: Number.POSITIVE_INFINITY,
    enabled: need !== undefined,
  })
  return need === undefined || data
}
