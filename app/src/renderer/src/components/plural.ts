/** "1 task", "0 tasks". */
export function plural(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`
}

/** Behind a menu item that acts on more than the clicked row: " 6 threads". */
export function countSuffix(count: number, noun: string): string {
  return count > 1 ? ` ${count} ${noun}s` : ''
}
