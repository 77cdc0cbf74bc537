/** The class names of a component's own style sheet. */
declare module '*.module.css' {
  const classes: Record<string, string>;
  export default classes;
}
