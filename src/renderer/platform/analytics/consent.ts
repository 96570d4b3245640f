import { rendererApplication } from '../application'

/** Whether people agreed to it. Asked again before everything that leaves; where there are no settings, nothing does. */
export const isUseReported = () => rendererApplication?.settings?.getSettings().allowReportingAndTracking === true
