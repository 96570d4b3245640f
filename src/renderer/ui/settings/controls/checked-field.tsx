import { Button, PasswordInput, TextInput } from '@mantine/core'
import { IconExternalLink } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { useCheck } from './use-check'

export interface CheckedFieldProps {
  label: string
  placeholder?: string
  value: string
  onChange: (value: string) => void
  /** Tells whether a service answers to what is entered now. Never throws. */
  ask: (signal: AbortSignal) => Promise<boolean>
  /** Where people get a key. Without one the field holds an address. */
  keyPage?: { address: string; label: string }
  note?: string
}

/** A key or an address that a service needs, with a button that tells whether it is right. */
export function CheckedField({ label, placeholder, value, onChange, ask, keyPage, note }: CheckedFieldProps) {
  const t = useTranslate()
  const { answer, isChecking, check, forget } = useCheck(ask)
  const field = {
    label,
    placeholder,
    className: 'min-w-48 flex-1',
    value,
    error: answer === false,
    autoComplete: 'off',
    spellCheck: false,
    onChange(event: { currentTarget: HTMLInputElement }) {
      forget()
      onChange(event.currentTarget.value)
    },
  }
  return (
    <section className="flex flex-col items-start gap-2">
      <div className="flex w-full max-w-lg flex-wrap items-end gap-2">
        {keyPage ? <PasswordInput {...field} /> : <TextInput {...field} dir="ltr" />}
        <Button variant="default" disabled={!value.trim()} loading={isChecking} onClick={check}>
          {t('Check')}
        </Button>
      </div>
      {note && <p className="text-xs text-tint-tertiary">{note}</p>}
      <div role="status" className={answer ? 'text-tint-success' : 'text-tint-error'}>
        {answer && t('Connection successful!')}
        {answer === false && (keyPage ? t('API key invalid!') : t('Connection failed!'))}
      </div>
      {keyPage && (
        <Button
          variant="subtle"
          size="compact-sm"
          rightSection={<IconExternalLink size={15} />}
          onClick={() => platform.openLink(keyPage.address)}
        >
          {keyPage.label}
        </Button>
      )}
    </section>
  )
}
