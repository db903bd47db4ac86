/*
 * Renders the kit page into `#root`, if there is one.
 */
import { createRoot } from 'react-dom/client'
import '@tolvane/ui/page.css'
import { KitPage } from './KitPage.tsx'

const root = document.getElementById('root')
if (root) createRoot(root).render(<KitPage />)
