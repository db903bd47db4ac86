import { exposeBridge } from '@tolvane/desktop/page/bridge.ts'
import { makeBridge } from './make-bridge.ts'

exposeBridge('tolvane', makeBridge)
