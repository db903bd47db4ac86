/** Held while its dialog is open: an element that nobody holds can vanish, and the user's choice with it. */
let field: HTMLInputElement | null = null

/** Shows the system's dialog. No files when the user cancels. */
export function chooseFiles(accept: string, multiple: boolean): Promise<readonly File[]> {
  const asking = Object.assign(document.createElement('input'), { type: 'file', accept, multiple })
  field = asking
  return new Promise((resolve) => {
    const settle = () => {
      if (field === asking) field = null
      resolve([...(asking.files ?? [])]) // none after a cancel
    }
    asking.onchange = settle
    asking.oncancel = settle
    asking.showPicker()
  })
}
