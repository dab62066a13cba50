/** The names of all functions that an object has, itself or from its class. Plain data has none. */
export function methodsOf(object: object): string[] {
  const names = new Set<string>();
  for (let holder = object; holder && holder !== Object.prototype; holder = Object.getPrototypeOf(holder)) {
    for (const name of Object.getOwnPropertyNames(holder)) {
      if (name !== 'constructor' && typeof Reflect.get(object, name) === 'function') names.add(name);
    }
  }
  return [...names];
}
