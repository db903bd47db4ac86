import { AsyncEntry } from '@napi-rs/keyring'
import type { MessageBus } from 'dbus-native'
import { onSignal, type SessionBus } from '../bus/session-bus.ts'

/** One text in the system's keyring. Either call may wait for the user, who is asked to unlock the keyring. */
export interface KeyringEntry {
  read(): Promise<string | null>
  write(text: string): Promise<void>
}

const NAME = 'org.freedesktop.secrets'
const PATH = '/org/freedesktop/secrets'
const NONE = '/'

const KEYRINGS = 'gnome-keyring, KWallet or KeePassXC'

/** Fails with the reason when the system has no keyring. */
export async function keyringEntry(sessionBus: SessionBus, service: string, account: string): Promise<KeyringEntry> {
  if (process.platform !== 'linux') return plainEntry(new AsyncEntry(service, account))
  const bus = await sessionBus()
  if (!bus) throw new Error(`there is no D-Bus session to reach one. Start from a desktop that has ${KEYRINGS}`)
  // The native library would block the whole process until the service answers, so it has to answer us first.
  await defaultKeyring(bus).catch((error: Error) => {
    throw new Error(`install ${KEYRINGS} and start again (${error.message})`)
  })
  // Without a named store the library would fall back to the kernel's keyring, which a restart empties.
  const entry = plainEntry(new AsyncEntry(service, account, { linux: { store: 'secret-service' } }))
  return {
    read: entry.read,
    async write(text) {
      if ((await defaultKeyring(bus)) === NONE) await createDefaultKeyring(bus)
      await entry.write(text)
    },
  }
}

function plainEntry(entry: AsyncEntry): KeyringEntry {
  return { read: () => entry.getPassword(), write: (text) => entry.setPassword(text) }
}

async function defaultKeyring(bus: MessageBus): Promise<string> {
  const call = { destination: NAME, path: PATH, interface: 'org.freedesktop.Secret.Service' }
  const startMs = 10_000 // the call may have to start the service first
  return await bus.invoke({ ...call, member: 'ReadAlias', signature: 's', body: ['default'] }, { timeout: startMs })
}

/** A user who has never had a keyring is asked for its password by the desktop. */
async function createDefaultKeyring(bus: MessageBus): Promise<void> {
  const call = { destination: NAME, path: PATH, interface: 'org.freedesktop.Secret.Service' }
  const label = { 'org.freedesktop.Secret.Collection.Label': 'Login' }
  const body = [label, 'default']
  const [, prompt] = await bus.invoke({ ...call, member: 'CreateCollection', signature: 'a{sv}s', body })
  if (prompt !== NONE) await answerTo(bus, prompt)
}

async function answerTo(bus: MessageBus, prompt: string): Promise<void> {
  const call = { destination: NAME, path: prompt, interface: 'org.freedesktop.Secret.Prompt' }
  const answered = Promise.withResolvers<void>()
  const subscription = await bus.watch(`type='signal',path='${prompt}'`)
  const stop = onSignal(bus, call.interface, (member) => member === 'Completed' && answered.resolve())
  try {
    await bus.invoke({ ...call, member: 'Prompt', signature: 's', body: [''] })
    await answered.promise
  } finally {
    stop()
    await subscription.remove()
  }
}
