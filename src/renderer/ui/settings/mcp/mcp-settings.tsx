import { useTranslate } from '../../../locales/translate'
import { BuiltinServersSection } from './builtin-servers-section'
import { CustomServersSection } from './custom-servers-section'
import { useInstallLink } from './install-link'

/** The MCP servers whose tools models may use in work mode. */
export function McpSettings() {
  const t = useTranslate()
  useInstallLink()
  return (
    <div className="flex flex-col gap-8">
      <h2 className="text-xl font-semibold">{t('MCP Settings')}</h2>
      <BuiltinServersSection />
      <CustomServersSection />
    </div>
  )
}
