import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { LaunchError } from './LaunchError.mjs';

export const HELP = `npm start -- [options] [link]

  --port NUMBER       the port on this computer (default: 8417, or a free one when that is taken)
  --data DIR          where everything is kept (default: ${defaultDataFolder()})
  --device tv|phone   what the app runs as (default: tv)
  --language CODE     the device's language, such as de or el; a language chosen in the settings wins
  --full-screen       fill the screen
  --no-open           open no window, only print the address
  --help              show this text

A link is handed to the app. With Velmora already running on the same data, it gets the link and comes to the front.`;

/**
 * @typedef {object} Options
 * @property {number | null} port null takes the usual one or, when it is taken, any
 * @property {string} data
 * @property {'tv' | 'phone'} device
 * @property {string | null} language
 * @property {boolean} fullScreen
 * @property {boolean} open
 * @property {string | null} link
 * @property {boolean} help
 */

/** The usual folder for application data of each platform. */
function defaultDataFolder(environment = process.env, platform = process.platform, home = homedir()) {
  if (platform === 'darwin') return join(home, 'Library', 'Application Support', 'Velmora');
  if (platform === 'win32')
    return join(environment.LOCALAPPDATA ?? join(home, 'AppData', 'Local'), 'Velmora');
  return join(environment.XDG_DATA_HOME || join(home, '.local', 'share'), 'velmora');
}

/**
 * @param {string[]} args
 * @returns {Options}
 */
export function readOptions(args) {
  const { values, positionals } = parse(args);
  const [link = null, surplus] = positionals;
  if (surplus !== undefined) throw new LaunchError(`One link at a time: "${surplus}" is one too many.`);
  if (link !== null && !URL.canParse(link))
    throw new LaunchError(`"${link}" is neither an option nor a link.`);

  const port = values.port === undefined ? null : Number(values.port || Number.NaN);
  if (port !== null && !(Number.isInteger(port) && port >= 0 && port <= 65_535)) {
    throw new LaunchError(`--port takes a number from 0 to 65535, not "${values.port}".`);
  }
  const { device = 'tv', language = null } = values;
  if (device !== 'tv' && device !== 'phone') {
    throw new LaunchError(`--device takes tv or phone, not "${device}".`);
  }
  if (language !== null && !isLanguage(language)) {
    throw new LaunchError(`--language takes a code such as de or el, not "${language}".`);
  }
  if (values.data === '') throw new LaunchError('--data takes a folder.');
  return {
    port,
    // npm changes into the project's folder before it runs a script; the path was typed elsewhere.
    data: values.data === undefined ? defaultDataFolder() : resolve(process.env.INIT_CWD ?? '.', values.data),
    device,
    language,
    fullScreen: values['full-screen'] ?? false,
    open: !values['no-open'],
    link,
    help: values.help ?? false,
  };
}

/** @param {string[]} args */
function parse(args) {
  try {
    return parseArgs({
      args,
      allowPositionals: true,
      options: {
        port: { type: 'string' },
        data: { type: 'string' },
        device: { type: 'string' },
        language: { type: 'string' },
        'full-screen': { type: 'boolean' },
        'no-open': { type: 'boolean' },
        help: { type: 'boolean', short: 'h' },
      },
    });
  } catch (error) {
    const [reason] = /** @type {Error} */ (error).message.split(/\.? To specify|\n/);
    throw new LaunchError(`${reason}. "npm start -- --help" lists the options.`);
  }
}

/**
 * Any word can be the code of a language by its form.
 * @param {string} code
 */
function isLanguage(code) {
  try {
    return new Intl.DisplayNames('en', { type: 'language', fallback: 'none' }).of(code) !== undefined;
  } catch {
    return false;
  }
}
