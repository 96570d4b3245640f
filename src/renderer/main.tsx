import '../bridge/index' // First: everything below finds the main process through it.
import './ui/styles/index.css'
import { createRendererApplication } from './application/renderer-application'
import { FirstScreen } from './application/stand-ins/first-screen'
import { startRenderer } from './application/start-up/start-renderer'
import { setRendererApplication } from './platform/application'

const application = createRendererApplication()
setRendererApplication(application)
void startRenderer(application, <FirstScreen />)
