/*
 * Lets people choose a document parser and, for MinerU, enter a token and test it. Parser and
 * token belong to the parent: they come in as one config, and each change goes out as a new one.
 * The test uses the token as it stands in the field, saved or not, and its outcome appears beside
 * the button until the token is edited.
 */
import { Button, PasswordInput } from '@mantine/core'
import { IconCheck, IconX } from '@tabler/icons-react'
import type { DocumentParserConfig } from '../../../../shared/settings/settings'
import { PARSER_OPTIONS } from '../../../core/settings/document-parsers'
import { useTranslate } from '../../../locales/translate'
import { ChoiceSelect } from '../controls/choice-select'
import { useCheck } from '../controls/use-check'
import { testMineru } from '../document-parser/test-mineru'

interface DocumentParserSelectorProps {
  /** A token stays in it when people choose another parser. */
  parserConfig: DocumentParserConfig
  /**
   * Gets a whole config to put in place of the old one, and is called at each keystroke in the
   * token field.
   */
  onParserConfigChange: (config: DocumentParserConfig) => void
}

/**
 * Choosing a parser replaces only the type and copies the rest: from MinerU with a token to local,
 * the config still has its MinerU part, and the field is filled again on the way back.
 */
export function DocumentParserSelector({ parserConfig, onParserConfigChange }: DocumentParserSelectorProps) {
  const t = useTranslate()
  return (
    <>
      <ChoiceSelect
        options={PARSER_OPTIONS}
        label={t('Document Parser')}
        description={t('Parser used to process uploaded documents')}
        chosen={PARSER_OPTIONS.find(({ value }) => value === parserConfig.type)}
        onChoose={type => onParserConfigChange({ ...parserConfig, type })}
      />
      {parserConfig.type === 'mineru' && (
        <MineruToken
          token={parserConfig.mineru?.apiToken ?? ''}
          onChange={apiToken => onParserConfigChange({ type: 'mineru', mineru: { apiToken } })}
        />
      )}
    </>
  )
}

/**
 * An empty or blank token can't be tested, but it is still passed on, so people can clear the
 * field.
 */
function MineruToken({ token, onChange }: { token: string; onChange: (token: string) => void }) {
  const t = useTranslate()
  // The answer has three states: none, in which neither outcome is shown, success and failure.
  // That is why failure is compared with false below, and not just taken as the lack of success.
  const { answer, isChecking, check, forget } = useCheck(() => testMineru(token))
  // Doubles as the accessible name, since the field has no visible label.
  const placeholder = t('Enter your MinerU API token')
  return (
    <div className="flex flex-col gap-2">
      <PasswordInput
        aria-label={placeholder}
        placeholder={placeholder}
        autoComplete="off"
        value={token}
        onChange={event => {
          // An answer holds only for the token that was tested. Without this, "Connected" would
          // stay beside a token that nobody has tried.
          forget()
          onChange(event.currentTarget.value)
        }}
      />
      <div className="flex flex-wrap items-center gap-3">
        <Button variant="default" size="compact-sm" disabled={!token.trim()} loading={isChecking} onClick={check}>
          {t('Test Connection')}
        </Button>
        <span
          role="status"
          className={`flex min-w-0 items-center gap-1 ${answer?.success ? 'text-tint-success' : 'text-tint-error'}`}
        >
          {answer?.success && (
            <>
              <IconCheck size={16} className="shrink-0" aria-hidden />
              {t('Connected')}
            </>
          )}
          {answer?.success === false && (
            <>
              <IconX size={16} className="shrink-0" aria-hidden />
              <span className="wrap-anywhere">{answer.error ? t.any(answer.error) : t('Failed')}</span>
            </>
          )}
        </span>
      </div>
    </div>
  )
}
