/*
 * Keeps the fields of one MCP server as text and connects with them on request. Every change of a
 * field updates the local values and is reported to the owner. Trying out and saving both go
 * through readServer, which either marks what is missing or turns the text into a config. A new
 * server can be saved only once there is a result from a connection, an existing one at once. What
 * the connection holds about signing in is handed over together with the saved server.
 */
import { Button, TextInput } from '@mantine/core'
import { IconLink } from '@tabler/icons-react'
import { type FormEvent, useState } from 'react'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import type { TriedSignIn } from '../../../agent/mcp/sign-in-places'
import { useTranslate } from '../../../locales/translate'
import { trackEvent } from '../../../platform/analytics/track-event'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { AppTooltip } from '../../render/components/app-tooltip'
import { GrowingTextarea } from '../../render/components/growing-textarea'
import { getConfigFromFormValues, getFormValuesFromConfig, type ServerFormValues } from './server-form'
import { TestingResult } from './testing-result'
import { useConnection } from './use-connection'

interface ConfigFormProps {
  mode: 'add' | 'edit'
  server: MCPServerConfig
  isFromLink?: boolean
  /**
   * Called on every change of a field, even one that brings back the old text. The dialog relies
   * on it to know whether it must ask before closing.
   */
  onEdit: () => void
  onSave: (server: MCPServerConfig, signIn?: TriedSignIn) => void
  onDelete: () => void
}

/** The fields of one server, and the way to try it out before it is saved. */
export function ConfigForm({ mode, server, isFromLink, onEdit, onSave, onDelete }: ConfigFormProps) {
  const t = useTranslate()
  // The server is turned into text once, on the first render. A different server prop does not
  // reset the fields later, so another server needs a fresh mount.
  const [values, setValues] = useState(() => getFormValuesFromConfig(server))
  const [marksMissing, setMarksMissing] = useState(false)
  const connection = useConnection(server, mode === 'edit')
  const { result, isTesting, signIn } = connection
  const { transport } = values
  const isProgram = transport.type === 'stdio'

  const change = (changed: Partial<ServerFormValues>) => {
    setValues(before => ({ ...before, ...changed }))
    onEdit()
  }
  // Spreads the transport of the current render, so one event should make one call with all its
  // changes. Switching the type replaces nothing else: a command typed under "stdio" is still
  // there after a look at "http" and back.
  const changeTransport = (changed: Partial<ServerFormValues['transport']>) =>
    change({ transport: { ...transport, ...changed } })

  /** Undefined while something is missing, which is marked then. */
  const readServer = () => {
    // Only the name and the field of the chosen type count. With "http" an empty command does not
    // matter, and a URL of blanks alone counts as missing.
    const isComplete = [values.name, isProgram ? transport.command : transport.url].every(text => text.trim())
    setMarksMissing(!isComplete)
    // The opened server goes along with the text, so that the result can equal it when nothing was
    // changed, even where lines of text can not express a value.
    if (isComplete) return getConfigFromFormValues(values, server)
  }
  // Tries what stands in the fields now, not what is stored, and does nothing while a required one
  // is empty. Nobody waits for the promise: the outcome is drawn from the state of the connection.
  const tryOut = (how: 'connect' | 'refresh') => {
    const tried = readServer()
    if (tried) void connection[how](tried)
  }
  // What counts for a new server is that there is a result, not what it says.
  const canSave = mode === 'edit' || result !== undefined
  const save = (event: FormEvent) => {
    event.preventDefault()
    // The save button is only marked as disabled, which lets its tooltip work, so a click or the
    // Enter key still submits the form. This check is what stops an untested new server.
    const saved = canSave ? readServer() : undefined
    if (!saved) return
    // Only the type is reported, "stdio" or "http"; the command, the address and the variables may
    // hold keys and stay out.
    trackEvent('save_mcp_server', saved.transport.type)
    onSave(saved, signIn)
  }
  // Marks appear after a failed attempt. Each goes away as soon as its field has text, because the
  // text is tested again on every render, and come back if it is emptied.
  const describeMissing = (text: string) => marksMissing && !text.trim() && t('Please fill in this field.')
  // Commands, addresses and variables run from left to right in every language, and spelling or
  // autofill would only get in their way.
  const technical = { dir: 'ltr', spellCheck: false, autoComplete: 'off' } as const
  return (
    <form className="flex flex-col gap-4" onSubmit={save} noValidate>
      {isFromLink && (
        <p role="note" className="flex gap-2 rounded-md bg-wash-warning px-3 py-2 text-tint-warning">
          <IconLink size={18} className="mt-px shrink-0" aria-hidden />
          {isProgram
            ? t('A link asks for this server. "{{connect}}" starts its program on this computer.', {
                connect: t('Connect'),
              })
            : t('A link asks for this server. "{{connect}}" sends a request to its address.', {
                connect: t('Connect'),
              })}
        </p>
      )}
      <TextInput
        label={t('Name')}
        required
        dir="auto"
        data-autofocus
        value={values.name}
        error={describeMissing(values.name)}
        onChange={event => change({ name: event.currentTarget.value })}
      />
      <AdaptiveSelect
        label={t('Type')}
        required
        data={[
          { value: 'http', label: t('Remote (http/sse)') },
          { value: 'stdio', label: t('Local (stdio)') },
        ]}
        value={transport.type}
        onChange={type => changeTransport({ type: type === 'stdio' ? 'stdio' : 'http' })}
      />
      <AdaptiveSelect
        label={t('Protocol')}
        required
        description={t(
          "If you're unsure, keep Auto. Choose Legacy only if you know the server does not support stateless MCP.",
        )}
        data={[
          { value: 'auto', label: t('Auto (recommended)') },
          { value: 'legacy', label: t('Legacy') },
        ]}
        value={values.protocolMode}
        onChange={protocol => change({ protocolMode: protocol === 'auto' ? 'auto' : 'legacy' })}
      />
      {isProgram ? (
        <>
          <GrowingTextarea
            label={t('Command')}
            required
            minRows={1}
            maxRows={20}
            placeholder="npx mcp-server arg1 arg2..."
            {...technical}
            value={transport.command}
            error={describeMissing(transport.command)}
            onChange={event => changeTransport({ command: event.currentTarget.value })}
          />
          <GrowingTextarea
            label={t('Environment Variables')}
            minRows={3}
            maxRows={20}
            placeholder="KEY=VALUE"
            {...technical}
            value={transport.env ?? ''}
            onChange={event => changeTransport({ env: event.currentTarget.value })}
          />
        </>
      ) : (
        <>
          <TextInput
            label="URL"
            required
            placeholder="https://..."
            {...technical}
            value={transport.url}
            error={describeMissing(transport.url)}
            onChange={event => changeTransport({ url: event.currentTarget.value })}
          />
          <GrowingTextarea
            label="HTTP Header"
            minRows={3}
            maxRows={20}
            placeholder="NAME=VALUE"
            {...technical}
            value={transport.headers ?? ''}
            onChange={event => changeTransport({ headers: event.currentTarget.value })}
          />
        </>
      )}
      <div className="flex flex-wrap items-center justify-end gap-2">
        {mode === 'edit' && (
          <Button variant="subtle" color="parlane-error" className="me-auto" onClick={onDelete}>
            {t('Delete')}
          </Button>
        )}
        {isTesting && (
          <Button variant="subtle" color="parlane-error" onClick={connection.cancel}>
            {t('Cancel')}
          </Button>
        )}
        <Button variant="default" loading={isTesting} onClick={() => tryOut('connect')}>
          {t('Connect')}
        </Button>
        <AppTooltip label={t('Please connect before saving')} disabled={canSave}>
          <Button type="submit" aria-disabled={!canSave} data-disabled={!canSave || undefined}>
            {t('Save')}
          </Button>
        </AppTooltip>
      </div>
      {result && (
        <TestingResult
          result={result}
          onRefresh={mode === 'edit' ? () => tryOut('refresh') : undefined}
          isRefreshing={connection.isRefreshing}
        />
      )}
    </form>
  )
}
