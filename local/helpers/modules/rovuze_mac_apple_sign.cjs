module.exports = require('./standIns.cjs').appleSignIn
