module.exports = require('./standIns.cjs').windowsShare
