import { Button } from '@mantine/core'
import { cutText } from '../../../../../shared/cut-text'
import type { Message } from '../../../../../shared/session/message'
import { getMessageText } from '../../../../core/session/message-text'
import { useTranslate } from '../../../../locales/translate'
import type { ErrorFallbackProps } from '../../../render/frame/error-boundary'
import { copyMessage } from '../../message/message-actions/message-operations'
import { runAction } from '../../message/message-actions/run-action'

/** In characters: a longer text could stop the page once more. Copying takes all of it. */
const MOST_SHOWN = 20_000

interface FailedMessageProps extends ErrorFallbackProps {
  msg: Message
}

/** A message that can't be drawn still says what it says, and leaves the others alone. */
export function FailedMessage({ msg, error, retry }: FailedMessageProps) {
  const t = useTranslate()
  const text = getMessageText(msg)
  return (
    <article id={msg.id} className="my-2 flex flex-col gap-2 rounded-md bg-wash-error px-3 py-2 text-sm">
      <p role="alert" className="wrap-anywhere">
        {t('Something went wrong!')} {error.message}
      </p>
      {text && (
        <p className="message-plain-text">
          {cutText(text, MOST_SHOWN)}
          {text.length > MOST_SHOWN && '…'}
        </p>
      )}
      <div className="flex gap-2">
        <Button size="compact-sm" variant="default" onClick={retry}>
          {t('Try Again')}
        </Button>
        {text && (
          <Button size="compact-sm" variant="default" onClick={runAction(() => copyMessage(msg))}>
            {t('Copy')}
          </Button>
        )}
      </div>
    </article>
  )
}
