/** The address of the built file, for a Worker. */
declare module '*?thread' {
  const address: string;
  export default address;
}
