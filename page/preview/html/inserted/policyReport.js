// Tells the page what the document's own policy forbids.
document.addEventListener('securitypolicyviolation', (event) => {
  const directive = event.effectiveDirective || event.violatedDirective || '';
  if (/script-src|connect-src/.test(directive)) parent.postMessage({ type: 'html-csp-violation', directive }, '*');
});
